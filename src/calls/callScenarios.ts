// Calls that look like real ones, for the screens on which calls are designed.

export type CallScenarioKind =
  'incoming-audio' | 'incoming-video' | 'outgoing' | 'active-audio' | 'active-video' | 'group'
export type CallScenarioState = 'ringing' | 'connected'

export interface CallScenario {
  kind: CallScenarioKind
  label: string
  title: string
  mode: 'audio' | 'video'
  /**
   * Both texts are there for any kind, though `callScenarioState` picks one state for it:
   * "outgoing" is ringing there, which gives "Звоним…".
   */
  status: Record<CallScenarioState, string>
  /**
   * With two people in a call, only the other one is listed; the group lists the user, too, as the
   * last.
   */
  participants: readonly string[]
}

/**
 * Named once, so that a title and its participant stay the same text.
 */
const [vera, oleg, polina, timur] = ['Вера Лисицына', 'Олег Журавлёв', 'Полина Белова', 'Тимур Ковальчук']

/**
 * The type does not ask for completeness: a new kind compiles without an entry here, so it has to
 * be added by hand.
 */
export const callScenarioList: readonly CallScenario[] = [
  {
    kind: 'incoming-audio',
    label: 'Входящий аудио',
    title: vera,
    mode: 'audio',
    status: { ringing: 'Входящий аудиозвонок…', connected: 'Соединено' },
    participants: [vera],
  },
  {
    kind: 'incoming-video',
    label: 'Входящий видео',
    title: oleg,
    mode: 'video',
    status: { ringing: 'Входящий видеозвонок…', connected: 'Соединено' },
    participants: [oleg],
  },
  {
    kind: 'outgoing',
    label: 'Исходящий',
    title: polina,
    mode: 'video',
    status: { ringing: 'Звоним…', connected: 'Соединяемся…' },
    participants: [polina],
  },
  {
    kind: 'active-audio',
    label: 'Активный аудио',
    title: vera,
    mode: 'audio',
    status: { ringing: 'Соединяемся…', connected: 'Активный звонок' },
    participants: [vera],
  },
  {
    kind: 'active-video',
    label: 'Активный видео',
    title: oleg,
    mode: 'video',
    status: { ringing: 'Соединяемся…', connected: 'Активный звонок' },
    participants: [oleg],
  },
  {
    kind: 'group',
    label: 'Групповой',
    title: 'Команда проекта',
    mode: 'video',
    status: { ringing: 'Соединяемся…', connected: '4 участника' },
    participants: [vera, oleg, polina, timur, 'Вы'],
  },
]

/**
 * Here the `Record` does ask for it: a kind without a state does not compile.
 */
const states: Record<CallScenarioKind, CallScenarioState> = {
  'incoming-audio': 'ringing',
  'incoming-video': 'ringing',
  outgoing: 'ringing',
  'active-audio': 'connected',
  'active-video': 'connected',
  group: 'connected',
}

export const callScenarioState = (kind: CallScenarioKind): CallScenarioState => states[kind]
