import { nameServices } from '../services/nameServices'
import { startServices } from '../services/startServices'
import type { Services } from '../services/startServices'
import { test as base } from './app'

export { expect, startApp } from './app'

/** Journeys with the outside services at hand: `services` stands in for all of them. */
export const test = base.extend<{ services: Services }>({
  services: async ({ context }, use) => {
    const services = await startServices()
    await nameServices(context, services.url)
    await use(services)
    services.close()
  },
  hosts: ({ hosts, services }, use) => use([...hosts, new URL(services.url).host]),
})
