const laterMs = 300

/**
 * Gives a transparent picture a ground on which dark ink is seen, and white ink too: <img @load="layGround">. It comes later
 * than the picture, or every photo would begin with a flash.
 */
export const layGround = ({ target }: Event) =>
  setTimeout(() => ((target as HTMLElement).style.background = 'var(--picture-ground)'), laterMs)
