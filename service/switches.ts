// How the network and the service misbehave at the moment; testRoutes.ts lets others turn the switches.
import { records, type World } from './world'

interface Fault {
  personId: string | null
  method: string
  path: RegExp
  /** How many requests it still meets. */
  times: number
  /** Answer with this status instead of doing the work. */
  status: number
  code: string
  /** Wait so many milliseconds first. */
  delay: number
  /** Do the work, then drop the connection instead of answering. */
  lose: boolean
}

/** How senders hear of their own messages; without it once, right after the answer. */
export interface Echo {
  before?: boolean
  delay?: number
  copies?: number
}

/** Values per person id; `everybody` holds for those without one of their own. */
export const switchesIn = records(() => ({
  faults: [] as Fault[],
  silent: new Map<string, boolean>(),
  accessSeconds: new Map<string, number>(),
  refusedBefore: new Map<string, number>(),
  echo: new Map<string, Echo>(),
}))

export const everybody = '*'

export const switchFor = <T>(values: Map<string, T>, personId: string | undefined): T | undefined =>
  values.get(personId ?? everybody) ?? values.get(everybody)

/** The fault that this request runs into, if any; a fault that has met its last request is gone. */
export function takeFault(world: World, method: string, path: string, personId?: string): Fault | null {
  const { faults } = switchesIn(world)
  const fault = faults.find(
    (one) =>
      (one.personId === null || one.personId === personId) &&
      (one.method === '' || one.method === method) &&
      one.path.test(path),
  )
  if (!fault) return null
  fault.times -= 1
  if (fault.times <= 0) faults.splice(faults.indexOf(fault), 1)
  return fault
}
