/** Persian and Arabic-Indic digits as ASCII digits: what people type, as code reads it. */
export function foldDigits(text: string): string {
  return text
    .replace(/[۰-۹]/g, digit => String(digit.charCodeAt(0) - 0x06F0))
    .replace(/[٠-٩]/g, digit => String(digit.charCodeAt(0) - 0x0660))
}

/** The one fold for matching typed text against names and messages: both sides pass through it. */
export function normSearch(text: string | number | null | undefined): string {
  return foldDigits(String(text ?? '').toLowerCase()
    .replace(/[\u064A\u0649]/g, '\u06CC').replace(/\u0643/g, '\u06A9').replace(/\u200C/g, ''))
}

/** 3 to 32 ASCII letters, digits or "_". */
export function usernameOk(name: string | null | undefined): boolean {
  return /^[A-Za-z0-9_]{3,32}$/.test(String(name ?? '').trim())
}
