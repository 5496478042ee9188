/** What stands in the field with this id. */
export function typed(id: string): string {
  return (document.getElementById(id) as HTMLInputElement | null)?.value.trim() ?? ''
}
