/** A phone as people read it: +7 999 123-45-67. What is too short to be a phone stays as it was written. */
export function formatContactPhone(phone: string | number | null | undefined): string {
  const text = String(phone ?? '').trim()
  const digits = text.replace(/\D/g, '')
  const russian = /^(?:[78](?=\d{10}$)|(?=9\d{9}$))(\d{3})(\d{3})(\d{2})(\d{2})$/.exec(digits)
  if (russian) return `+7 ${russian[1]} ${russian[2]}-${russian[3]}-${russian[4]}`
  if (digits.length <= 6) return text
  const groups = digits.replace(/\B(?=(\d{3})+$)/g, ' ')
  return text.startsWith('+') ? `+${groups}` : groups
}
