import { md5 } from '@/shell/hashes'
import { getConfig, setConfig } from '@/shell/settings'

/**
 * What binds an ExpressLRS receiver to its radio: both derive the same UID from the pilot's phrase.
 * The board keeps the UID only, so this browser remembers which phrase it came from.
 */

export type Uid = readonly number[]

const uidLength = 6

export function uidOfPhrase(phrase: string): number[] {
  if (phrase === '') return Array<number>(uidLength).fill(0)
  const digest = md5(new TextEncoder().encode(`-DMY_BINDING_PHRASE="${phrase}"`))
  return Array.from({ length: uidLength }, (_, i) => parseInt(digest.slice(i * 2, i * 2 + 2), 16))
}

export const uidText = (uid: Uid) => uid.join(',')

const storedPhrases = () =>
  Object(getConfig('binding_phrase_map').binding_phrase_map) as Record<string, unknown>

/**
 * As they were when the tab was read. Another window may add the phrase of this very receiver: the
 * field, which is still empty, would look cleared.
 */
let knownPhrases: Record<string, unknown> = {}
export function readPhrases(): void {
  knownPhrases = storedPhrases()
}

/** Empty if the phrase was set elsewhere. */
export function phraseOfUid(uid: Uid): string {
  const phrase = knownPhrases[uidText(uid)]
  return typeof phrase === 'string' ? phrase : ''
}

export function rememberPhrase(phrase: string): void {
  const uid = uidText(uidOfPhrase(phrase))
  knownPhrases = { ...knownPhrases, [uid]: phrase }
  setConfig({ binding_phrase_map: { ...storedPhrases(), [uid]: phrase } })
}
