/*
 * Binds one helper to `MSP` on load, which importers then share.
 */
import { MSP } from './MSP'
import { createMspHelper } from './mspHelper'

export const mspHelper = createMspHelper(MSP)
