import { onScopeDispose, readonly, ref } from 'vue'

export const narrowQuery = '(max-width: 1055px)'
export const compactQuery =
  '(max-width: 575px), (max-width: 950px) and (max-height: 500px) and (orientation: landscape)'

/** Whether a media query matches, for as long as the component lives. */
export function useMediaQuery(query: string) {
  const media = matchMedia(query)
  const matches = ref(media.matches)
  const follow = () => (matches.value = media.matches)
  media.addEventListener('change', follow)
  onScopeDispose(() => media.removeEventListener('change', follow))
  return readonly(matches)
}
