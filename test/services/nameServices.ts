import type { BrowserContext } from '@playwright/test'
import { addresses, addressSetting } from '../../src/shell/addresses'

/** Has pages find all outside services at one address. */
export async function nameServices(context: BrowserContext, url: string) {
  const settings = Object.keys(addresses).map((service) => ({
    name: addressSetting(service),
    content: `${url}/${service}`,
  }))
  await context.addInitScript((settings) => {
    const add = () => {
      for (const setting of settings)
        document.head.append(Object.assign(document.createElement('meta'), setting))
    }
    // The page has been read, and no script of its own has run.
    document.addEventListener('readystatechange', add, { once: true })
  }, settings)
}
