import { appUrl } from '@/shell/platform'

/** Where a map starts that is given no place. */
export const MAP_DEFAULT_ZOOM = 17
export const MAP_DEFAULT_CENTER = { longitude: 0, latitude: 0 }

/** The craft on a map, drawn at twice its size. Its place is at the middle of the lower edge. */
export const POSITION_ICONS = {
  fix: appUrl('images/icons/tm_icon_position.png'),
  heading: appUrl('images/icons/tm_icon_position_mag.png'),
  noFix: appUrl('images/icons/tm_icon_position_nofix.png'),
}
