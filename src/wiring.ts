// Plugs the areas into each other: what a lower folder asks of a higher one is filled in here, before anything runs.
import { provideMessenger } from './core/messenger'
import { unregisterCurrentPushToken } from './core/push'
import { leaveForLogin } from './core/router'
import { providePages } from './core/routes'
import { provideSignOutSteps } from './core/session/signOut'
import { forgetUser } from './core/session/useAuth'
import { teardownMessengerRuntime } from './core/session/userSession'
import { pages } from './pages'

export function wire(): void {
  providePages(pages)
  provideMessenger(async () => (await import('./messengerWiring')).messenger)
  provideSignOutSteps({
    withdrawPushToken: unregisterCurrentPushToken,
    forgetUser,
    endMessenger: teardownMessengerRuntime,
    leavePage: leaveForLogin,
  })
}
