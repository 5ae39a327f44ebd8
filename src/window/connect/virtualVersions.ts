/** The firmware that the virtual board can play. */
export const virtualVersions = [
  { value: '1.48.0', label: 'MSP: 1.48 | Firmware: 2026.06.*' },
  { value: '1.47.0', label: 'MSP: 1.47 | Firmware: 2025.12.*' },
  { value: '1.46.0', label: 'MSP: 1.46 | Firmware: 4.5.*' },
  { value: '1.45.0', label: 'MSP: 1.45 | Firmware: 4.4.*' },
  { value: '1.44.0', label: 'MSP: 1.44 | Firmware: 4.3.*' },
]
