/*
 * Binds the message helper to the one MSP connection, so that all who import it share one queue of
 * requests.
 */
import { MSP } from '../protocol/MSP'
import { createMspHelper } from './mspHelper'

export const mspHelper = createMspHelper(MSP)
