import { startServices } from '../services/startServices'
import type { Services } from '../services/startServices'
import { test as base } from './app'

export { expect, startApp } from './app'

/** Journeys with the outside services at hand: `services` stands in for them. */
export const test = base.extend<{ services: Services }>({
  services: async ({ context }, use) => {
    const services = await startServices()
    await context.addInitScript((url) => {
      const nameServices = () => {
        for (const service of ['analytics', 'build', 'login', 'user']) {
          const setting = document.createElement('meta')
          setting.name = `VITE_${service.toUpperCase()}_URL`
          setting.content = `${url}/${service}`
          document.head.append(setting)
        }
      }
      // The page has been read, and no script of its own has run.
      document.addEventListener('readystatechange', nameServices, { once: true })
    }, services.url)
    await use(services)
    services.close()
  },
  hosts: ({ hosts, services }, use) => use([...hosts, new URL(services.url).host]),
})
