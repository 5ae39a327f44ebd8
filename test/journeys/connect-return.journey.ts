import { expect, expectDisconnected, mainButton, startApp, test } from './boards'

/** A browser that reaches no port may keep a page that is left, and show it again as it was. */
test.use({
  expectedErrors: [/WebSocket connection|Connection error/],
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, ignoreDefaultArgs: ['--disable-back-forward-cache'] }),
})

for (const [link, settings] of [
  ['a board in the network', {}],
  ['the demo board', { expertMode: true, showVirtualMode: true }],
] as const) {
  test(`who comes back to the page can connect again to ${link}`, async ({ page, makeBoard }) => {
    const { url: portOverride } = await makeBoard()
    await page.addInitScript(() => {
      for (const name of ['serial', 'usb']) Reflect.deleteProperty(Navigator.prototype, name)
    })
    await startApp(page, { portOverride, ...settings })
    await mainButton(page).click()
    await expect(page.locator('.tab-setup')).toBeVisible()
    await page.goto('about:blank')
    await page.goBack({ waitUntil: 'commit' })
    await expectDisconnected(page)
    await mainButton(page).click()
    await expect(page.locator('.tab-setup')).toBeVisible()
  })
}
