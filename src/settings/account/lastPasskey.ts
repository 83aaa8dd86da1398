/** What to ask before a passkey goes: whoever has no other way in would lose the account with it. */
export type PasskeyQuestion = 'blocking' | 'warn-nopass' | 'confirm'

export function askBeforeDeleting(
  passkeys: number,
  phone: string | null,
  hasPassword: boolean,
): PasskeyQuestion {
  if (passkeys > 1 || hasPassword) return 'confirm'
  return phone ? 'warn-nopass' : 'blocking'
}
