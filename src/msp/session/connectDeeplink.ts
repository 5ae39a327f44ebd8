/**
 * The address in the parameter `connect` of a page's query. Browsers disagree on what the host of a
 * tcp address is, so it is read as a WebSocket address.
 */
export function parseConnectDeeplink(query: string): string | undefined {
  const address = new URLSearchParams(query).get('connect')?.trim() ?? ''
  const readable = address.replace(/^tcp:/i, 'ws:')
  const accepted =
    address.length <= 512 && /^wss?:\/\/[^#]+$/i.test(readable) && URL.canParse(readable)
  return accepted ? address : undefined
}
