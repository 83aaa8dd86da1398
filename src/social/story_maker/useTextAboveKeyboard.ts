// Lifts the stage while a text on it is written, so that the text can be seen above the keyboard and the tools.
import { ref, watch, type Ref } from 'vue'
import { useKeyboardInset } from '@/core/keyboard/keyboard'
import { fitStage } from './stage'
import type { StoryText } from './storyEdits'

const gapPx = 40

export function useTextAboveKeyboard(
  text: () => StoryText | null,
  room: Readonly<Ref<HTMLElement | null>>,
  tools: Readonly<Ref<HTMLElement | null>>,
): Readonly<Ref<number>> {
  const covered = useKeyboardInset()
  const lift = ref(0)

  function update() {
    const written = text()
    if (!written || !covered.value || !room.value || !tools.value) return void (lift.value = 0)
    const { offsetTop: top, offsetLeft: left, offsetWidth: width, offsetHeight: height } = room.value
    const stage = fitStage({ width, height })
    const middle = top + (height - stage.height) / 2 + written.y * stage.height
    const areToolsBeside = tools.value.offsetLeft >= left + width
    const visible = innerHeight - covered.value - (areToolsBeside ? 0 : tools.value.offsetHeight)
    lift.value = Math.max(0, middle + gapPx - visible)
  }
  watch([covered, () => text()?.id], update, { flush: 'post' })

  return lift
}
