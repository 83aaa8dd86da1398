/*
 * Starts the app in the page: setup calls first, then the Vue app with its store and router, then
 * the end of the splash screen. Phones go on to load and install what only they need. The steps
 * run one after another in a single function, and an error in one of them skips the rest and is
 * logged.
 */
import './core/log/logCapture' // before the others, which already write to the log while they load
import './core/ui/tokens.css'
import './core/ui/base.css'
import { createPinia } from 'pinia'
import { nextTick } from 'vue'
import App from './App.vue'
import { installHapticTestHooks } from './core/haptics'
import { createApp } from './core/pageTranslation'
import { isPhone } from './core/platform/device'
import { configureIosKeyboard } from './core/platform/keyboard'
import { hideSplashScreen } from './core/platform/splash'
import { router } from './core/navigation/router'
import { refuseStrayFiles } from './core/strayFiles'
import { leaveKeysToInputMethods } from './core/ui/composing'
import { bringLettersHome, keepFocusFromMenus, returnFocusAfterWaiting } from './core/ui/focusReturn'
import { showRingsAfterTab } from './core/ui/focusRings'
import { wakeKeptPage } from './core/ui/keptPage'
import { keepTapsApart } from './core/ui/ownTaps'
import { wire } from './wiring'

async function bootstrapApp(): Promise<void> {
  try {
    installHapticTestHooks()
    refuseStrayFiles()
    leaveKeysToInputMethods()
    returnFocusAfterWaiting()
    bringLettersHome()
    keepFocusFromMenus()
    showRingsAfterTab()
    keepTapsApart()
    wakeKeptPage()
    wire()
    // Installing the router begins the first navigation, so Pinia goes in before it and is there
    // for whatever that navigation runs.
    createApp(App).use(createPinia()).use(router).mount(document.getElementById('app')!)
    // The splash screen stays until the guard has chosen the first screen and that screen is drawn.
    await router.isReady()
    // Vue draws in a later flush, so a route that is ready is not on the page yet.
    await nextTick()
    await hideSplashScreen()
    if (isPhone()) {
      // Loaded on demand, so that other devices do not fetch code they have no use for.
      const { installPasskeyBridge } = await import('./core/platform/passkeys')
      installPasskeyBridge()
      await configureIosKeyboard()
      const { installShareIntakeListeners } = await import('./chat_home/shareIntake')
      installShareIntakeListeners(router)
    }
  } catch (error) {
    console.error('[Main] Bootstrap failed:', error)
  }
}

// Not awaited; errors are caught inside, so no rejection is left unhandled.
void bootstrapApp()
