// People from around, who belong to communities. They have names and nothing else: no account, and no search finds them.
import { newPerson, type Person } from '../world'

/** Some of them speak. */
const speakers = {
  lidia: ['Лидия', 'Петровна'],
  gleb: ['Глеб', 'Гордеев'],
  harriet: ['Harriet', 'Lane'],
  samuel: ['Samuel', 'Okafor'],
  priya: ['Priya', 'Raman'],
  viktar: ['Віктар', 'Аляксандравіч'],
  zosia: ['Зося', 'Верабей'],
} as const

export type Language = 'ru' | 'en' | 'be'

/** Sixteen first names and fifteen last ones meet in a new pair each time, 240 times. */
const names: Record<Language, [first: string[], last: string[]]> = {
  ru: [
    'Вера Андрей Ольга Пётр Марина Игорь Светлана Роман Дарья Кирилл Полина Степан Ирина Егор Зоя Тимур'.split(
      ' ',
    ),
    'Лебедев Сомов Белов Ершов Зимин Галкин Орешкин Мухин Журавлёв Котов Рябинин Снегирёв Жуков Ветров Крылов'.split(
      ' ',
    ),
  ],
  en: [
    'Alice Tom Ruby Jack Nora Felix Daisy Arthur Iris Leo Mabel Owen Clara Max Hazel Finn'.split(' '),
    'Baker Woods Finch Marsh Hill Potter Reeves Brook Archer Frost Moss Bell Fisher Stone Wren'.split(' '),
  ],
  be: [
    'Ганна Лявон Марыля Язэп Наста Мікола Кацярына Алесь Вольга Зміцер Яніна Рыгор Тацяна Сымон Людміла Пятро'.split(
      ' ',
    ),
    'Бусел Гарбузік Дразд Жук Зязюля Капуста Лось Мядзведзь Новік Пчала Рак Салавей Туман Шпак Явар'.split(
      ' ',
    ),
  ],
}

function nameOf(language: Language, index: number): [string, string] {
  const [firstNames, lastNames] = names[language]
  const [first, last] = [firstNames[index % firstNames.length]!, lastNames[index % lastNames.length]!]
  return [first, language === 'ru' && /[ая]$/.test(first) ? `${last}а` : last]
}

function neighbour(nickname: string, firstName: string, lastName: string, lastSeenAt: number): Person {
  // Search looks at people who have filled in their profile.
  const person = newPerson({ id: `u-${nickname}`, nickname, password: '', phone: '' })
  return { ...person, firstName, lastName, lastSeenAt, completed: false }
}

export const createSpeakers = (now: number): Person[] =>
  Object.entries(speakers).map(([nickname, [first, last]]) => neighbour(nickname, first, last, now))

/** The same people each time, the first of them in every community that has any. */
export function createNeighbours(language: Language, count: number, now: number): Person[] {
  return Array.from({ length: count }, (_, index) => {
    const minutesAgo = 7 + ((index * 7919) % 50_000)
    return neighbour(`${language}_${index + 1}`, ...nameOf(language, index), now - minutesAgo * 60_000)
  })
}
