import type { Routes } from './startServices'

export const buildRoutes: Routes = {
  'GET /build/api/app/devices': () => ({ body: {} }),
  'GET /build/api/app/sponsors/*/landing': () => ({ body: '' }),
}
