// Shows where a name came from when somebody sees one that should be hidden, or the other way round.
import { createDebugTrace } from './debugTrace'
import { isHiddenUserName } from './specialUsers'

export const {
  isEnabled: isPrivacyDebugEnabled,
  log: privacyDebugLog,
  warn: privacyDebugWarn,
} = createDebugTrace('privacy')

export function describeNameForLog(name: string | null | undefined): string {
  const shown = name?.trim()
  if (!shown) return '(empty)'
  if (isHiddenUserName(shown)) return '(hidden)'
  return shown.length > 48 ? `${shown.slice(0, 44)}…` : shown
}
