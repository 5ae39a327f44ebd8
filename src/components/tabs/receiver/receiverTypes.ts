/** Receivers on the board itself, by the number that the board has for them. */
export const spiProtocols = [
  'NRF24_V202_250K',
  'NRF24_V202_1M',
  'NRF24_SYMA_X',
  'NRF24_SYMA_X5C',
  'NRF24_CX10',
  'CX10A',
  'NRF24_H8_3D',
  'NRF24_INAV',
  'FRSKY_D',
  'FRSKY_X',
  'A7105_FLYSKY',
  'A7105_FLYSKY_2A',
  'NRF24_KN',
  'SFHSS',
  'SPEKTRUM',
  'FRSKY_X_LBT',
  'REDPINE',
  'FRSKY_X_V2',
  'FRSKY_X_LBT_V2',
  'EXPRESSLRS',
].map((label, value) => ({ label, value }))

/** Some names are written for a page, with `&lt;` for a bracket. A list shows plain text. */
export const plainText = (html: string): string =>
  new DOMParser().parseFromString(html, 'text/html').body.textContent
