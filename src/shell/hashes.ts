import { md5 as md5Of } from '@noble/hashes/legacy.js'
import { sha256 as sha256Of } from '@noble/hashes/sha2.js'
import { bytesToHex } from './bytes'

/** Digests of bytes as hexadecimal text. The browser's own are missing on pages served over http. */

/** For what others have settled on; it proves nothing. */
export const md5 = (bytes: Uint8Array): string => bytesToHex(md5Of(bytes))

export const sha256 = (bytes: Uint8Array): string => bytesToHex(sha256Of(bytes))
