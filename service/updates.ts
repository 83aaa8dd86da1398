// The newest version of the Android package, as the update service names it.
import { open } from './router'

const history = [
  {
    version_name: '1.0.0',
    release_notes: '**Parlivo is here.** Write, call, share a lake at sunrise.',
  },
]

export const updateRoutes = [
  open('GET /v1/android/latest', ({ world, query }) => {
    const version = query.get('channel') === 'dev' ? '1.0.0-dev' : '1.0.0'
    return {
      version_code: 1,
      version_name: version,
      min_version_code: 1,
      release_notes: history[0]?.release_notes,
      history,
      download_url: `${world.origin}/api/v1/android/parlivo-${version}.apk`,
    }
  }),
]
