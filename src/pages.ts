// Which file draws which page. Each is loaded on its first visit, but the sign-in page is there from the start: it is what
// a new visitor waits for.
import AuthRouteShell from './auth/AuthRouteShell.vue'
import LoginPage from './auth/LoginPage.vue'
import type { Pages } from './core/navigation/routes'

/**
 * Every entry is a function that promises an object with the component under `default`, so whoever
 * opens a page need not know whether its file was there already. A file that fails to load rejects
 * that promise.
 */
export const pages: Pages = {
  // An imported component is wrapped by hand into the shape that `import()` resolves to.
  AuthRouteShell: async () => ({ default: AuthRouteShell }),
  LoginPage: async () => ({ default: LoginPage }),
  // The paths from here on stay literal strings, because a bundler finds the files to split off by
  // reading them. A static import of one of these pages above would draw it into the first load.
  CallWaitPage: () => import('./auth/CallWaitPage.vue'),
  SetupProfilePage: () => import('./auth/SetupProfilePage.vue'),
  RulesPage: () => import('./auth/RulesPage.vue'),
  PrivacyPage: () => import('./auth/PrivacyPage.vue'),
  AboutPage: () => import('./auth/AboutPage.vue'),
  MessengerPage: () => import('./chat_home/MessengerPage.vue'),
  MessengerJoinPage: () => import('./chat_home/MessengerJoinPage.vue'),
  MessengerInviteByUserPage: () => import('./chat_home/MessengerInviteByUserPage.vue'),
  CallsPage: () => import('./calls/CallsPage.vue'),
  ContactsPage: () => import('./contacts/ContactsPage.vue'),
  BlockedContactsPage: () => import('./contacts/BlockedContactsPage.vue'),
  UserProfilePage: () => import('./contacts/profile/UserProfilePage.vue'),
  ProfilePage: () => import('./contacts/profile/ProfilePage.vue'),
  SettingsPage: () => import('./settings/SettingsPage.vue'),
  FeedPage: () => import('./social/FeedPage.vue'),
  CallsLabIndex: () => import('./labs/calls/CallsLabIndex.vue'),
  RtcProbePage: () => import('./labs/rtc/RtcProbePage.vue'),
  CallsLabPage: () => import('./labs/calls/CallsLabPage.vue'),
  MessengerLabPage: () => import('./labs/messenger/MessengerLabPage.vue'),
  ProfileLabPage: () => import('./labs/profile/ProfileLabPage.vue'),
}
