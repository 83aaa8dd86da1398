import type { Component } from 'vue'
import type { RouteLocation, RouteRecordRaw } from 'vue-router'
import { loadTexts } from '../i18n'

declare module 'vue-router' {
  interface RouteMeta {
    /** Nobody sees the page without being signed in. */
    requiresAuth?: boolean
    /** For signing in; a signed-in user is sent on. */
    guestOnly?: boolean
    hideBottomNav?: boolean
    /** The page covers the shell's whole screen. */
    fullscreenOverlay?: boolean
    /** Its links are sent to others, and open in the app when they are tapped in it. */
    isInvitation?: boolean
  }
}

type PageName =
  | 'AuthRouteShell'
  | 'LoginPage'
  | 'CallWaitPage'
  | 'SetupProfilePage'
  | 'RulesPage'
  | 'PrivacyPage'
  | 'AboutPage'
  | 'MessengerPage'
  | 'MessengerJoinPage'
  | 'MessengerInviteByUserPage'
  | 'CallsPage'
  | 'ContactsPage'
  | 'BlockedContactsPage'
  | 'UserProfilePage'
  | 'ProfilePage'
  | 'SettingsPage'
  | 'FeedPage'
  | 'CallsLabIndex'
  | 'RtcProbePage'
  | 'CallsLabPage'
  | 'MessengerLabPage'
  | 'ProfileLabPage'

/** How each page is loaded. The folders that hold them lie above this one, so src/pages.ts hands them in. */
export type Pages = Record<PageName, () => Promise<{ default: Component }>>

let pages: Pages
export const providePages = (value: Pages): void => void (pages = value)

/** Brings the page's texts along. Only the sign-in page does without: it has its own from the start. */
const page = (name: PageName) => async () => (await Promise.all([pages[name](), loadTexts()]))[0]

const requiresAuth = true
const guestOnly = true
const isInvitation = true

/** A chat with such a link stays open under the question. */
const joining = ({ params: query }: RouteLocation, from: RouteLocation) => ({
  path: from.name === 'messenger-conversation' ? from.path : '/messenger',
  query,
})

export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: '/messenger' },
  {
    path: '/__auth',
    redirect: '/login', // by itself it is an empty frame
    component: () => pages.AuthRouteShell(),
    children: [
      { path: '/login', name: 'login', component: () => pages.LoginPage(), meta: { guestOnly } },
      {
        path: '/phone/call-wait',
        name: 'phone-call-wait',
        component: page('CallWaitPage'),
        meta: { guestOnly },
      },
      {
        path: '/setup/profile',
        name: 'setup-profile',
        component: page('SetupProfilePage'),
        meta: { requiresAuth },
      },
    ],
  },
  { path: '/rules', name: 'rules', component: page('RulesPage') },
  { path: '/privacy', name: 'privacy', component: page('PrivacyPage') },
  { path: '/about', name: 'about', component: page('AboutPage') },
  { path: '/calls-lab', name: 'calls-lab', component: page('CallsLabIndex') },
  { path: '/calls-lab/rtc', name: 'calls-lab-rtc', component: page('RtcProbePage') },
  { path: '/calls-lab/:scenario', name: 'calls-lab-stage', component: page('CallsLabPage') },
  { path: '/messenger-lab', name: 'messenger-lab', component: page('MessengerLabPage') },
  { path: '/profile-lab', name: 'social-profile-lab', component: page('ProfileLabPage') },
  {
    path: '/',
    component: () => import('../shell/AppShellLayout.vue'),
    children: [
      // One instance of the page serves these three: it stays while chats and communities open over it.
      { path: '/messenger', name: 'messenger', component: page('MessengerPage'), meta: { requiresAuth } },
      {
        path: '/messenger/community/:communityId',
        name: 'messenger-community',
        component: page('MessengerPage'),
        meta: { requiresAuth, fullscreenOverlay: true },
      },
      {
        path: '/messenger/chat/:conversationId',
        name: 'messenger-conversation',
        component: page('MessengerPage'),
        meta: { requiresAuth, fullscreenOverlay: true },
      },
      {
        path: '/messenger/calls',
        name: 'messenger-calls',
        component: page('CallsPage'),
        meta: { requiresAuth },
      },
      {
        path: '/join',
        alias: ['/social/join', '/invite'],
        name: 'social-join',
        component: page('MessengerJoinPage'),
        meta: { requiresAuth, hideBottomNav: true, isInvitation },
      },
      {
        path: '/invite/:userId',
        alias: ['/social/invite/:userId', '/messenger/invite/:userId'],
        name: 'social-invite-by-user',
        component: page('MessengerInviteByUserPage'),
        meta: { requiresAuth, hideBottomNav: true, isInvitation },
      },
      {
        path: '/contacts',
        name: 'social-contacts',
        component: page('ContactsPage'),
        meta: { requiresAuth },
      },
      {
        path: '/contacts/blocked',
        name: 'social-contacts-blocked',
        component: page('BlockedContactsPage'),
        meta: { requiresAuth },
      },
      {
        path: '/profile/:userId',
        name: 'social-user-profile',
        component: page('UserProfilePage'),
        meta: { requiresAuth },
      },
      { path: '/profile', name: 'social-profile', component: page('ProfilePage'), meta: { requiresAuth } },
      { path: '/settings', name: 'settings', component: page('SettingsPage'), meta: { requiresAuth } },
      { path: '/feed', name: 'feed', component: page('FeedPage'), meta: { requiresAuth } },
    ],
  },
  { path: '/join/:joinCommunity', redirect: joining, meta: { isInvitation } },
  { path: '/g/:joinGroup', redirect: joining, meta: { isInvitation } },
  { path: '/:unknown(.*)*', redirect: '/messenger' },
]
