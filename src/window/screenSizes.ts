/**
 * Media queries by which the window counts as small.
 */
export const narrowQuery = '(max-width: 1055px)'
export const compactQuery =
  '(max-width: 575px), (max-width: 950px) and (max-height: 500px) and (orientation: landscape)'
