// Who has called whom lately. Without `talked` nobody answered.
interface SeedCall {
  from: string
  to: string
  type: 'audio' | 'video'
  minutesAgo: number
  /** Seconds until somebody answered or gave up. */
  rang: number
  /** Seconds. */
  talked?: number
}

/**
 * Both are counted in minutes, to match `minutesAgo`: `day + 2 * hour` is 1440 + 120 = 1560
 * minutes back.
 */
const [hour, day] = [60, 24 * 60]

/**
 * The list isn't sorted by time, so nothing may rely on its order: a call of five hours ago stands
 * after one of six days ago. The first two entries belong together: an unanswered call 180 minutes
 * ago, returned at 170 and talked through for 312 seconds.
 */
export const seededCalls: SeedCall[] = [
  { from: 'maxim', to: 'anna', type: 'audio', minutesAgo: 3 * hour, rang: 45 },
  { from: 'anna', to: 'maxim', type: 'audio', minutesAgo: 3 * hour - 10, rang: 6, talked: 312 },
  { from: 'anna', to: 'tamara', type: 'video', minutesAgo: day + 2 * hour, rang: 21, talked: 3905 },
  { from: 'ben', to: 'anna', type: 'video', minutesAgo: day + 5 * hour, rang: 4, talked: 48 },
  { from: 'anna', to: 'ben', type: 'audio', minutesAgo: 2 * day, rang: 12 },
  { from: 'alesya', to: 'anna', type: 'video', minutesAgo: 6 * day, rang: 45 },
  { from: 'grace', to: 'ben', type: 'video', minutesAgo: 5 * hour, rang: 8, talked: 1265 },
  { from: 'ben', to: 'grace', type: 'audio', minutesAgo: 2 * day + hour, rang: 30 },
  { from: 'yanka', to: 'alesya', type: 'audio', minutesAgo: 7 * hour, rang: 5, talked: 97 },
  { from: 'alesya', to: 'yanka', type: 'video', minutesAgo: 3 * day, rang: 3 },
]
