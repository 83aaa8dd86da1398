import { Phone } from 'lucide-vue-next'
import { h } from 'vue'

/** The receiver, put down */
export const HangUpIcon = () => h(Phone, { style: 'rotate: 135deg' })
