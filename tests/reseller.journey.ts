import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

test('somebody applies, becomes a reseller and buys a batch whose answer is lost: it is made and paid once', async ({
  context,
  page,
}) => {
  const api = page.request
  const { id } = await signUp(context, 1_000_000)
  await installApp(page)
  await page.locator('[data-open="reseller"]').click()
  await page.getByRole('button', { name: 'ارسال درخواست' }).dblclick()
  await expect(page.locator('.toast')).toHaveText('درخواست نمایندگی ارسال شد')
  await api.post('/_control/reseller', { data: { user_id: id, approve: true } })
  await page.getByRole('button', { name: 'نمایندگی', exact: true }).click()
  await expect(page.locator('h1')).toHaveText('پنل نمایندگی')

  await page.getByRole('button', { name: 'خرید گروهی' }).click()
  await page.locator('[name="count"]').fill('۲')
  let lost = false
  await page.route('**/api/reseller/bulk', async route => {
    if (lost) return route.continue()
    lost = true
    await route.fetch()
    await route.abort()
  })
  await page.locator('[data-pay]').dblclick()
  await expect(page.locator('.toast')).toContainText('۲ کانفیگ ساخته شد')
  const { services } = (await (await api.get('/api/services')).json()) as { services: object[] }
  expect(services).toHaveLength(2)
  await expect(page.locator('.service')).toHaveCount(2)
})
