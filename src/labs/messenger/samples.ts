// Every kind of message that the bubbles know, in every state.
import type { Message, MessageAttachment, MessageComments, MessageStatus } from '@/data/types'
import {
  minutesAgo,
  mockAttachment,
  mockImageAttachment,
  mockMessage,
  mockVideoAttachment,
  nextMockId,
  ownId,
  placeholderImageUrl,
} from './mocks'

/**
 * One bubble together with the surroundings it is shown in. What belongs to the message sits in
 * message; the rest describes its place in a conversation. isOwn is set apart from
 * message.senderId and is not derived from it, so the two can differ: an incoming sample that
 * names no sender keeps the default one of mockMessage.
 */
export interface MessengerLabSample {
  /**
   * Written by hand, except in mixedAlbum, which builds it from the count, as in
   * 'media-sending-3'. Keep it unique over all sections, not just within one.
   */
  id: string
  label: string
  isOwn: boolean
  message: Message
  /** Percent, of a message that is on its way */
  uploadProgress?: number
  /**
   * These switches are optional, and a sample that leaves them out carries undefined, not false.
   * The incoming group message sets the name, the avatar, its slot and the tight top together,
   * since they describe one situation.
   */
  showSenderName?: boolean
  showSenderAvatar?: boolean
  hasAvatarSlot?: boolean
  tightTop?: boolean
  /**
   * Set on the two announcement posts, together with comments.
   */
  threadRoot?: boolean
  /**
   * The posts pass the same object here and as message.comments, so the two places cannot
   * disagree. Change the shared constant and not one of its uses.
   */
  comments?: MessageComments
}

/**
 * A titled group of samples. Title and hint are plain text that repeats facts from the samples,
 * such as the number of statuses, so they need a look whenever samples are added or removed.
 */
export interface MessengerLabSection {
  id: string
  title: string
  hint: string
  samples: MessengerLabSample[]
}

/**
 * What a sample says about its message; mockMessage supplies everything left out.
 */
type Fields = Partial<Message>
/**
 * The message is excluded because the extras are spread last in the sample: a message among them
 * would replace the one just built, along with its mock id and time.
 */
type Extras = Partial<Omit<MessengerLabSample, 'message'>>

/**
 * Takes its arguments in two steps: the first call fixes the side, the second builds one sample.
 * The minutes become createdAt ahead of the fields, so a field of that name would win. With 14
 * minutes the message is dated 14 minutes before the mocks module was loaded. Each call builds a
 * new message and uses up at least one mock id.
 */
const sample =
  (isOwn: boolean) =>
  (id: string, label: string, minutes: number, fields: Fields, extras: Extras = {}): MessengerLabSample => ({
    id,
    label,
    isOwn,
    message: mockMessage({ createdAt: minutesAgo(minutes), ...fields }),
    ...extras,
  })
const own = sample(true)
/**
 * Sets the side only. The sender comes from spreading one of the people below into the fields;
 * without that the message keeps the sender that mockMessage gives it.
 */
const others = sample(false)

/**
 * Each person is shaped to be spread into the fields of a message. Their ids also serve as actors
 * of system events, and Vera's as the target of a mention and the source of a forward. The
 * reactions spell the ids out as text, so a changed id has to be changed there too.
 */
const vera = { senderId: 'lab-vera', senderName: 'Вера Лисицына' }
const oleg = { senderId: 'lab-oleg', senderName: 'Олег Журавлёв' }
const polina = { senderId: 'lab-polina', senderName: 'Полина Белова' }

/**
 * Three shapes with the same longer side of 540: 3 to 2, 2 to 3 and 1 to 1. Width and height are
 * spread into the mock attachments, which draw their placeholder in just that size.
 */
const wide = { width: 540, height: 360 }
const upright = { width: 360, height: 540 }
const square = { width: 540, height: 540 }

/**
 * Size and duration stand both on the message and on its one attachment, and passing them once
 * keeps the two equal. The calls below all use 16 000 bytes a second: 42 seconds make 672 000
 * bytes, 12 make 192 000 and 7 make 112 000. The result holds fields and not a whole message, so a
 * sample can spread it and add isListened or a failed status after it.
 */
const voice = (fileSize: number, durationSeconds: number): Fields => ({
  type: 'voice',
  mediaSize: fileSize,
  durationSeconds,
  attachments: [
    mockAttachment({
      type: 'audio',
      fileName: 'voice.ogg',
      fileSize,
      mimeType: 'audio/ogg',
      durationSeconds,
    }),
  ],
})

/**
 * The event travels as JSON text in content, the same field that holds the words of an ordinary
 * message. A missed call from Oleg becomes an object with v 1, event 'call_missed', actor_id
 * 'lab-oleg', an empty target_ids and params with call_type 'video'. The first system sample goes
 * without this function, because it shows the chip made from plain text.
 */
const systemEvent = (event: string, actorId: string, params: object = {}): Fields => ({
  type: 'system',
  content: JSON.stringify({ v: 1, event, actor_id: actorId, target_ids: [], params }),
})

/**
 * Builds one message that is being sent, with the given number of attachments. It is called with 1
 * to 10, and the count goes into the id, the label, the file names and the time.
 */
function mixedAlbum(count: number): MessengerLabSample {
  // Attachments are created in order, so mock ids and placeholder colours run on from one album to
  // the next instead of starting anew.
  const attachments = Array.from({ length: count }, (_, index): MessageAttachment => {
    // Every third item is upright and every second a video. As 2 and 3 share no factor, the
    // pattern repeats only after six: wide picture, wide video, upright picture, wide video, wide
    // picture, upright video. Albums of six and more thus contain both kinds in both shapes.
    const size = index % 3 === 2 ? upright : wide
    // An odd index gives a video. Durations grow with the index, 19 seconds at index 1, 33 at 3
    // and 61 at 7, so videos in one album differ and the longer ones pass a minute. Pictures carry
    // the count and their position: the first of four is 'send-4-1.jpg', and its placeholder reads
    // 'send-4-1'.
    return index % 2
      ? mockVideoAttachment({ ...size, durationSeconds: 12 + 7 * index })
      : mockImageAttachment({ ...size, fileName: `send-${count}-${index + 1}.jpg` })
  })
  // A single item has index 0 and is a picture. From two items on there is a video at index 1, so
  // the message counts as video.
  const type = count > 1 ? 'video' : 'image'
  // Bigger albums are dated later: one item lies 7 minutes back, six lie 2 back, and seven or more
  // 1 back. Without the cap at 7, eight would give 0 and ten would give -2, a time ahead of the
  // page's opening.
  return own(
    `media-sending-${count}`,
    `Отправка · ${count} медиа`,
    8 - Math.min(count, 7),
    { type, status: 'sending', attachments },
    { uploadProgress: 55 },
  )
}

/**
 * Kept as a constant because the post needs it twice, in its message and in the extras of its
 * sample. The message id is written by hand, far below the ids this list draws from the mock
 * counter.
 */
const ownPost = { conversationId: 1, messageId: -9000, count: 12, views: 47 }
/**
 * The comments belong to conversation 2, while the post itself keeps conversation 1, the default
 * of mockMessage. Comments and post are thus told apart by their conversation.
 */
const channelPost = { conversationId: 2, messageId: -9001, count: 3, views: 128 }

/**
 * Built once, when the module is loaded: every mock id is taken and every placeholder drawn at
 * that moment, so importing this needs a browser's Blob and object URLs. Ids and colours follow
 * the written order, and a picture inserted early shifts the colours of those after it. Readonly
 * covers the outer list only; the samples inside can still be changed.
 */
export const messengerLabSections: readonly MessengerLabSection[] = [
  {
    id: 'text-status',
    title: 'Текст · состояния отправки',
    hint: 'Все 5 статусов: sending, sent, delivered, read, failed.',
    samples: [
      own('text-sending', 'Отправляется (sending)', 2, {
        content: 'Выхожу из дома, буду через двадцать минут.',
        status: 'sending',
      }),
      own('text-sent', 'Отправлено (sent) · одна галочка', 14, {
        content: 'Захвачу кофе по дороге, тебе с молоком?',
        status: 'sent',
      }),
      own('text-delivered', 'Доставлено (delivered)', 30, {
        content: 'Билеты у меня, места рядом.',
        status: 'delivered' as string as MessageStatus, // nothing else has it
      }),
      own('text-read', 'Прочитано (read) · две галочки', 65, {
        content: 'Тогда встречаемся у входа в семь.',
        status: 'read',
      }),
      own('text-failed', 'Ошибка (failed) · красный пузырь', 80, {
        content: 'Здесь почти нет связи, напишу позже.',
        status: 'failed',
      }),
    ],
  },
  {
    id: 'text-shape',
    title: 'Текст · оформление',
    hint: 'Ответы, пересылки, редактирование, закрепы, упоминания и превью ссылок.',
    samples: [
      others('text-incoming', 'Входящее', 95, {
        ...vera,
        content: 'Посмотрела макеты, мне нравится второй вариант.',
      }),
      others(
        'text-incoming-group',
        'Входящее в группе · имя и аватар',
        110,
        { ...oleg, content: 'Коллеги, созвон переносим на четверг.' },
        { showSenderName: true, showSenderAvatar: true, hasAvatarSlot: true, tightTop: true },
      ),
      own('text-edited', 'Редактированное (isEdited)', 140, {
        content: 'Собираемся в 18:30, а не в 18:00.',
        isEdited: true,
      }),
      own('text-pinned', 'Закреплённое (pinnedAt)', 180, {
        content: 'Адрес: Садовая, 14, вход со двора.',
        pinnedAt: minutesAgo(200),
        pinnedBy: ownId,
      }),
      own('text-forwarded', 'Пересланное (isForwarded)', 230, {
        content: 'Ключи оставила у соседки на третьем этаже.',
        isForwarded: true,
        forwardedFromId: vera.senderId,
        forwardedFromName: vera.senderName,
      }),
      others('text-reply-incoming', 'Ответ на сообщение', 260, {
        ...polina,
        content: 'Да, успеваю, займи мне место у окна.',
        replyTo: {
          id: nextMockId(),
          senderId: ownId,
          senderName: 'Вы',
          body: 'Ты успеваешь к началу?',
          type: 'text',
          hasAttachments: false,
          quote: null,
          quoteStale: false,
          deleted: false,
        },
      }),
      others('text-mention', 'Упоминание (mentions)', 280, {
        content: '@Вера посмотри, пожалуйста, последнюю страницу.',
        mentions: [{ userId: vera.senderId, offset: 0, length: 5, label: 'Вера' }],
      }),
      own('text-link-preview', 'Превью ссылки (linkPreview)', 300, {
        content: 'Вот статья, о которой я говорил: https://example.com/articles/quiet-streets',
        linkPreview: {
          url: 'https://example.com/articles/quiet-streets',
          domain: 'example.com',
          title: 'Тихие улицы большого города',
          description: 'Пять маршрутов для прогулки, на которых не слышно машин.',
          telegram: null,
        },
      }),
      others('text-reactions', 'Реакции (reactions)', 320, {
        content: 'Мы выиграли! Празднуем в пятницу.',
        reactions: [
          { emoji: 'thumbs-up', count: 3, userIds: ['lab-vera', 'lab-oleg', 'lab-timur'], self: true },
          { emoji: 'fire', count: 1, userIds: ['lab-polina'], self: false },
        ],
      }),
    ],
  },
  {
    id: 'media',
    title: 'Медиа',
    hint: 'Фото, альбом, «голая» фотка, видео, файлы, голос, видеокружок и стикер.',
    samples: [
      own('media-image-caption', 'Фото с подписью', 50, {
        type: 'image',
        content: 'Вид с крыши сегодня утром.',
        attachments: [mockImageAttachment({ ...wide, fileName: 'Roof.jpg' })],
      }),
      own('media-album', 'Альбом · два фото', 70, {
        type: 'image',
        content: 'До и после ремонта.',
        attachments: [
          mockImageAttachment({ ...wide, fileName: 'Before.jpg' }),
          mockImageAttachment({ ...wide, fileName: 'After.jpg' }),
        ],
      }),
      others('media-bare', '«Голое» фото без подписи', 90, {
        type: 'image',
        attachments: [mockImageAttachment(square)],
      }),
      own('media-video', 'Видео', 120, { type: 'video', attachments: [mockVideoAttachment(wide)] }),
      own('media-video-album', 'Альбом · два видео', 122, {
        type: 'video',
        attachments: [mockVideoAttachment(wide), mockVideoAttachment(upright)],
      }),
      own(
        'media-video-sending',
        'Видео · загрузка 42%',
        123,
        { type: 'video', status: 'sending', attachments: [mockVideoAttachment(wide)] },
        { uploadProgress: 42 },
      ),
      others('media-mixed-album', 'Альбом · 2 фото + 2 видео', 124, {
        ...oleg,
        type: 'image',
        attachments: [
          mockImageAttachment({ ...wide, fileName: 'Lake.jpg' }),
          mockVideoAttachment(wide),
          mockImageAttachment({ ...square, fileName: 'Camp.jpg' }),
          mockVideoAttachment(upright),
        ],
      }),
      own('media-file-pdf', 'Файл · документ', 150, {
        type: 'file',
        attachments: [
          mockAttachment({
            fileName: 'Договор аренды.pdf',
            fileSize: 2_456_012,
            mimeType: 'application/pdf',
          }),
        ],
      }),
      own('media-file-archive', 'Файл · архив', 170, {
        type: 'file',
        attachments: [
          mockAttachment({
            fileName: 'Фотографии с похода.zip',
            fileSize: 48_102_400,
            mimeType: 'application/zip',
          }),
        ],
      }),
      own('media-voice-listened', 'Голосовое · прослушано', 190, { ...voice(672_000, 42), isListened: true }),
      others('media-voice-new', 'Голосовое · не прослушано', 210, voice(192_000, 12)),
      own('media-circle', 'Видеокружок', 240, {
        type: 'video_circle',
        durationSeconds: 15,
        attachments: [
          mockAttachment({
            type: 'video',
            fileName: 'circle.mp4',
            mimeType: 'image/jpeg',
            isVideoCircle: true,
            localUrl: placeholderImageUrl(360, 360, '#7c3aed', '#4c1d95', 'Circle'),
            localPreviewIsVideo: false,
          }),
        ],
      }),
      own('media-sticker', 'Стикер', 300, {
        type: 'sticker',
        content: '🔥',
        attachments: [mockAttachment({ type: 'sticker', mediaId: 'lab-sticker' })],
      }),
    ],
  },
  {
    id: 'media-states',
    title: 'Медиа · состояния',
    hint: 'Загрузка при отправке и неудачная отправка.',
    samples: [
      own(
        'media-sending-progress',
        'Фото · отправляется (uploadProgress)',
        1,
        {
          type: 'image',
          status: 'sending',
          content: 'Почти на месте.',
          attachments: [mockImageAttachment({ ...wide, fileName: 'Road.jpg' })],
        },
        { uploadProgress: 64 },
      ),
      own('media-failed', 'Фото · ошибка', 3, {
        type: 'image',
        status: 'failed',
        content: 'Тот самый мост.',
        attachments: [mockImageAttachment({ ...wide, fileName: 'Bridge.jpg' })],
      }),
      own('voice-failed', 'Голосовое · ошибка', 5, { ...voice(112_000, 7), status: 'failed' }),
    ],
  },
  {
    id: 'media-sending-count',
    title: 'Медиа · отправка 1–10',
    hint: 'От 1 до 10 вложений вперемешку, фото и видео: сетка, +N и кольцо прогресса.',
    samples: Array.from({ length: 10 }, (_, index) => mixedAlbum(index + 1)),
  },
  {
    id: 'system',
    title: 'Системные события',
    hint: '«Чипы» между сообщениями: события и тексты без аккаунта.',
    samples: [
      others('system-legacy', 'Текстовый чип', 60, { type: 'system', content: 'Группа создана' }),
      others('system-joined', 'Участник присоединился', 90, systemEvent('member_joined', polina.senderId)),
      others(
        'system-pinned',
        'Закреп тоже системный чип',
        120,
        systemEvent('message_pinned', vera.senderId, { pinned_message_id: 42 }),
      ),
      others(
        'system-call-missed',
        'Пропущенный звонок',
        150,
        systemEvent('call_missed', oleg.senderId, { call_type: 'video' }),
      ),
    ],
  },
  {
    id: 'announcements',
    title: 'Канал объявлений',
    hint: 'Пост-объявление с комментариями и просмотрами.',
    samples: [
      own(
        'post-own',
        'Пост · свой, с просмотрами',
        40,
        {
          content:
            'В субботу высаживаем деревья во дворе. Начинаем в десять, инструменты и перчатки будут на месте, ' +
            'чай и пироги тоже. Приходите с детьми, работы хватит всем.',
          comments: ownPost,
        },
        { threadRoot: true, comments: ownPost },
      ),
      others(
        'post-incoming',
        'Пост · входящий (канал), глаз = просмотры',
        140,
        {
          senderId: 'lab-product-team',
          senderName: 'Команда продукта',
          content:
            'Новая версия уже у вас: чаты открываются быстрее, а черновики больше не теряются при плохой связи. ' +
            'Расскажите в комментариях, что поправить дальше.',
          comments: channelPost,
        },
        { threadRoot: true, tightTop: true, comments: channelPost },
      ),
    ],
  },
]
