export const FEET_PER_METRE = 3.28084

export const degToRad = (degrees: number) => (degrees * Math.PI) / 180
export const radToDeg = (radians: number) => (radians * 180) / Math.PI

/** The maximum wins over a minimum that exceeds it. */
export const clamp = (value: number, minimum: number, maximum: number) =>
  Math.min(Math.max(value, minimum), maximum)

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Leaves the apostrophe: never put the result between single quotes. */
export const escapeHtml = (value: unknown): string =>
  String(value).replace(/[&<>"]/g, (sign) => entities[sign] ?? sign)

/** Pages served over plain http have no crypto.randomUUID. */
export const randomUuid = () =>
  '10000000-1000-4000-8000-100000000000'.replace(/[018]/g, (digit) => {
    const [random = 0] = crypto.getRandomValues(new Uint8Array(1))
    return (Number(digit) ^ (random & (15 >> (Number(digit) / 4)))).toString(16)
  })

/** The room inside an element, without its padding. */
export function getElementContentSize(element: HTMLElement) {
  const style = getComputedStyle(element)
  const pixels = (length: string) => parseFloat(length) || 0
  return {
    width: element.clientWidth - pixels(style.paddingLeft) - pixels(style.paddingRight),
    height: element.clientHeight - pixels(style.paddingTop) - pixels(style.paddingBottom),
  }
}

/** Ends with the signal, or after so many milliseconds. Safari got `AbortSignal.any` as late as 17.4. */
export function endsWithin(milliseconds: number, signal: AbortSignal): AbortSignal {
  const either = new AbortController()
  for (const end of [signal, AbortSignal.timeout(milliseconds)]) {
    const abort = () => either.abort(end.reason)
    if (end.aborted) abort()
    else end.addEventListener('abort', abort, { signal: either.signal })
  }
  return either.signal
}

/** On "beforeunload", has the browser ask before it closes or reloads the page. */
export const keepPage = (event: BeforeUnloadEvent) => event.preventDefault()
