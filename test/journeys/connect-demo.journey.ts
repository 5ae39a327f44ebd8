/*
 * Connects to the demo board once for each virtual version, walks through all the tabs in the
 * navigation, and disconnects. Each tab has to show content and finish loading. Throughout, the
 * page may not open a single WebSocket.
 */
import { mergeTests } from '@playwright/test'
import { virtualVersions } from '@/window/connect/virtualVersions'
import {
  expect,
  expectDisconnected,
  logLines,
  mainButton,
  openDeviceMenu,
  startApp,
  test as withBoards,
} from './boards'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)

for (const { label } of virtualVersions) {
  test(`the demo board opens every tab: ${label}`, async ({ page, services }) => {
    // Naming the fixture in the signature is what makes Playwright set it up; nothing else here
    // uses it.
    void services
    const links: string[] = []
    // Listens before the application starts, so that an early socket is counted too.
    page.on('websocket', (socket) => links.push(socket.url()))
    await startApp(page, {
      expertMode: true,
      showVirtualMode: true,
      preflight_ip_geolocation_consent: true,
    })
    await openDeviceMenu(page)
    await page.getByRole('menuitem', { name: 'Virtual Mode' }).click()
    await page.getByRole('dialog').getByRole('combobox').click()
    await page.getByRole('option', { name: label }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
    await expect(mainButton(page)).toHaveText('Disconnect (Virtual)')
    expect(await logLines(page)).toContain('Arming Disabled')

    const tabs = page.locator('nav').getByRole('listitem')
    // `allTextContents` below does not wait, so the list has to be there before it is read.
    await expect(tabs.filter({ hasText: 'Setup' })).toBeVisible()
    await expect(page.getByText('Battery voltage:')).toBeVisible()
    await expect(page.getByText('Arming Allowed')).toBeVisible()
    await expect(page.getByRole('button', { name: 'Activate Boot Loader' })).toBeDisabled()
    for (const name of await tabs.allTextContents()) {
      await tabs.getByText(name, { exact: true }).click()
      await expect(page.locator('#content > *')).toBeVisible()
      await expect(page.locator('#content').getByText('Loading…')).toHaveCount(0)
    }
    await mainButton(page).click()
    await expectDisconnected(page)
    expect(links).toEqual([])
  })
}
