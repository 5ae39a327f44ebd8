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

const knownPhrases = () =>
  Object(getConfig('binding_phrase_map').binding_phrase_map) as Record<string, unknown>

/** Empty if the phrase was set elsewhere. */
export function phraseOfUid(uid: Uid): string {
  const phrase = knownPhrases()[uidText(uid)]
  return typeof phrase === 'string' ? phrase : ''
}

export const rememberPhrase = (phrase: string) =>
  setConfig({
    binding_phrase_map: { ...knownPhrases(), [uidText(uidOfPhrase(phrase))]: phrase },
  })
