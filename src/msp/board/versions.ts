/**
 * The API versions that the program tells apart, in ascending order, with the two ends named as
 * limits.
 */
export const API_VERSION_1_44 = '1.44.0'
export const API_VERSION_1_45 = '1.45.0'
export const API_VERSION_1_46 = '1.46.0'
export const API_VERSION_1_47 = '1.47.0'
export const API_VERSION_1_48 = '1.48.0'
export const API_VERSION_1_49 = '1.49.0'

/** Older boards get the command line only. */
export const MIN_API_VERSION = API_VERSION_1_44
export const NEWEST_API_VERSION = API_VERSION_1_49
