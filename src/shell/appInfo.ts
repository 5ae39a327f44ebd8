/*
 * Describes the running build from two constants that must be defined at build time; version 1.2
 * with revision abc is displayed as "1.2 (abc)".
 */
import { defineStore } from 'pinia'
import { operatingSystemName } from './platform'

declare const __VERSION__: string
declare const __REVISION__: string

export const useAppInfo = defineStore('appInfo', () => {
  const version = __VERSION__
  const gitRevision = __REVISION__
  return {
    operatingSystem: operatingSystemName(),
    productName: 'Dravolinex',
    version,
    gitRevision,
    displayVersion: version.includes(gitRevision) ? version : `${version} (${gitRevision})`,
  }
})
