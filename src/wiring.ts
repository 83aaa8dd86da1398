// Plugs the areas into each other: what a lower folder asks of a higher one is filled in here, before anything runs.
import { loadLateFiles } from './core/lateFiles'
import { provideMessenger } from './core/messenger'
import { isPhone } from './core/platform/device'
import { providePages } from './core/navigation/routes'
import { provideSignOut } from './core/session/signOut'
import { getStoredUserId } from './core/session/tokenStore'
import { signOut } from './core/session/userSession'
import { pages } from './pages'

/**
 * In a browser the local database takes longest of all to start. Its engine loads beside the first page, not after it; as
 * long as nobody is signed in, after all else.
 */
async function loadAhead(): Promise<void> {
  if (isPhone()) return
  const rest = loadLateFiles()
  if ((await getStoredUserId()) || (await rest)) await import('./data/sqlite/browser')
}

export function wire(): void {
  void loadAhead().catch(() => {}) // whoever opens the database tries again
  providePages(pages)
  provideMessenger(async () => (await import('./messengerWiring')).messenger)
  provideSignOut(signOut)
}
