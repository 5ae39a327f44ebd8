import { addresses, addressSetting } from '../../src/shell/addresses'
import { startServices } from '../services/startServices'
import type { Services } from '../services/startServices'
import { test as base } from './app'

export { expect, startApp } from './app'

/** Journeys with the outside services at hand: `services` stands in for all of them. */
export const test = base.extend<{ services: Services }>({
  services: async ({ context }, use) => {
    const services = await startServices()
    const settings = Object.keys(addresses).map((service) => ({
      name: addressSetting(service),
      content: `${services.url}/${service}`,
    }))
    await context.addInitScript((settings) => {
      const nameServices = () => {
        for (const setting of settings)
          document.head.append(Object.assign(document.createElement('meta'), setting))
      }
      // The page has been read, and no script of its own has run.
      document.addEventListener('readystatechange', nameServices, { once: true })
    }, settings)
    await use(services)
    services.close()
  },
  hosts: ({ hosts, services }, use) => use([...hosts, new URL(services.url).host]),
})
