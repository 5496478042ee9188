/** A person's role in words. */
export const ROLE_LABEL: Readonly<Record<string, string | undefined>> = {
  admin: 'مدیر',
  reseller: 'نماینده',
  user: 'کاربر',
}
