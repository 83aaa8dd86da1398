// An empty page on the client's own footing: screens, routes, stores and texts. No client of this make starts sooner.
import { createPinia, defineStore } from 'pinia'
import { createApp, defineComponent, h, ref } from 'vue'
import { createRouter, createWebHistory, RouterView } from 'vue-router'
import { t } from '@/core/i18n'

const useGreeting = defineStore('greeting', () => ({ name: ref('floor') }))

const Page = defineComponent(() => {
  const greeting = useGreeting()
  return () => h('p', { id: greeting.name }, t('auth.brand'))
})

const router = createRouter({
  history: createWebHistory(),
  routes: [{ path: '/:any(.*)*', component: Page }],
})
createApp(RouterView).use(createPinia()).use(router).mount('#app')
