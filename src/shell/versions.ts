import { gte, valid } from 'semver'

/** Firmware counts months as 06 and writes "_RC1", which a semantic version must not. */
export const toSemantic = (version: string) =>
  version.replaceAll('_', '-').replace(/\b0+(?=\d)/g, '')

const answers = new Map<string, boolean>()

/**
 * Whether a text is a version and not older than `least`. Decoders ask on every frame, so each pair is
 * worked out once.
 */
export function isAtLeast(version: string | null | undefined, least: string): boolean {
  const pair = `${version} ${least}`
  let answer = answers.get(pair)
  if (answer === undefined) {
    const semantic = toSemantic(version ?? '')
    answer = valid(semantic) !== null && gte(semantic, least)
    answers.set(pair, answer)
  }
  return answer
}
