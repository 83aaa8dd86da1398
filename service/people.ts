// The people who live in the local service. Everybody can sign in with the nickname and the password.
export interface SeedPerson {
  id: string
  nickname: string
  password: string
  /**
   * Empty, not null, as long as the profile isn't filled in; the same goes for the last name.
   */
  firstName: string
  lastName: string
  phone: string
  inviteCode: string
  /** Media id of the picture. */
  avatar: string | null
}

/**
 * Id, nickname, phone and invite code differ from person to person, and a new entry should keep it
 * that way. The message tests sign in as anna, ben and grace, so those nicknames can't be changed
 * here alone. One account has no names and no picture, for trying out an unfinished profile.
 */
export const seededPeople: SeedPerson[] = [
  {
    id: 'u-101',
    nickname: 'anna',
    avatar: 'picture-anna',
    password: 'anna123',
    firstName: 'Анна',
    lastName: 'Соколова',
    phone: '+79990000101',
    inviteCode: 'ANNA-7K2M',
  },
  {
    id: 'u-102',
    nickname: 'maxim',
    avatar: 'picture-maxim',
    password: 'maxim123',
    firstName: 'Максим',
    lastName: 'Орлов',
    phone: '+79990000102',
    inviteCode: 'MAXI-3F8Q',
  },
  {
    id: 'u-103',
    nickname: 'ben',
    avatar: 'picture-ben',
    password: 'ben1234',
    firstName: 'Ben',
    lastName: 'Carter',
    phone: '+79990000103',
    inviteCode: 'BENC-9T4W',
  },
  {
    id: 'u-104',
    nickname: 'grace',
    avatar: 'picture-grace',
    password: 'grace123',
    firstName: 'Grace',
    lastName: 'Miller',
    phone: '+79990000104',
    inviteCode: 'GRAC-5H1Z',
  },
  {
    id: 'u-105',
    nickname: 'alesya',
    avatar: 'picture-alesya',
    password: 'alesya123',
    firstName: 'Алеся',
    lastName: 'Кавалёва',
    phone: '+375290000105',
    inviteCode: 'ALES-2P6D',
  },
  {
    id: 'u-106',
    nickname: 'yanka',
    avatar: 'picture-yanka',
    password: 'yanka123',
    firstName: 'Янка',
    lastName: 'Дубовік',
    phone: '+375290000106',
    inviteCode: 'YANK-8N5R',
  },
  {
    id: 'u-107',
    nickname: 'tamara',
    avatar: 'picture-tamara',
    password: 'tamara123',
    firstName: 'Тамара',
    lastName: 'Ильинична',
    phone: '+79990000107',
    inviteCode: 'TAMA-4B9X',
  },
  {
    // Has registered and gone away before filling in the profile.
    id: 'u-108',
    nickname: 'newbie',
    avatar: null,
    password: 'newbie123',
    firstName: '',
    lastName: '',
    phone: '+79990000108',
    inviteCode: 'NEWB-6J3L',
  },
]

const profileIncomplete = 'profile not filled in yet'

/**
 * The accounts with what is needed to sign in and a name to show; id, phone and invite code are
 * left out. Two empty names join to a single space, which trim turns into an empty text, so newbie
 * is listed with the text above. With only one name filled in, trim removes the spare space.
 */
export const demoAccounts = seededPeople.map(({ nickname, password, firstName, lastName }) => ({
  nickname,
  password,
  name: `${firstName} ${lastName}`.trim() || profileIncomplete,
}))
