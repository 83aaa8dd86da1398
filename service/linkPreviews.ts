// Previews of web addresses. Nothing is fetched: a few pages are known, of the others only their address.
import { lastingAddress } from './media'
import type { World } from './world'

interface Page {
  title: string
  description: string
  /** Media id of a seeded picture. */
  picture?: string
}

const pages: Record<string, Page> = {
  'https://azyory.example/braslav': {
    title: 'Браслаўскія азёры: маршрут на два дні',
    description: 'Трыццаць азёр, дзве вышкі і адна вельмі добрая кавярня ля прыстані.',
    picture: 'photo-lake',
  },
  'https://quietdesk.example/notes/small-type': {
    title: 'Small type, big trouble',
    description: 'Why 11 px looked fine on your screen and nowhere else.',
  },
  '/join/starry-night': {
    title: 'Night Sky Club',
    description: 'You are invited. Bring a hat.',
    picture: 'picture-telescope',
  },
}

export function previewOf(world: World, address: string) {
  if (!/^https?:/.test(address) || !URL.canParse(address)) return null
  const known = pages[address.replace(world.origin, '')]
  return {
    url: address,
    title: known?.title,
    description: known?.description,
    image: known?.picture && lastingAddress(world, known.picture),
  }
}
