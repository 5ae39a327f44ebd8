import { gte, valid } from 'semver'

const answers = new Map<string, boolean>()

/**
 * Whether a version text is a semantic version and not older than `least`. Decoders ask on every
 * frame, so each pair is worked out once.
 */
export function isAtLeast(version: string | null | undefined, least: string): boolean {
  const pair = `${version} ${least}`
  let answer = answers.get(pair)
  if (answer === undefined) {
    answer = valid(version) !== null && gte(version ?? '', least)
    answers.set(pair, answer)
  }
  return answer
}
