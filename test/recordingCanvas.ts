type Call = [name: string, ...given: unknown[]]

/**
 * A canvas that draws nothing and remembers everything: calls by name, and settings as "set fillStyle"
 * and so on. Every letter is 10 pixels wide.
 */
export function recordingCanvas(width = 1000, height = 600) {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const calls: Call[] = []
  const context = new Proxy({} as Record<string, unknown>, {
    get(settings, name: string) {
      if (name in settings) return settings[name]
      return (...given: unknown[]) => {
        calls.push([name, ...given])
        if (name === 'measureText') return { width: 10 * String(given[0]).length }
        if (name === 'createLinearGradient') return { addColorStop() {} }
        return undefined
      }
    },
    set(settings, name: string, value) {
      settings[name] = value
      calls.push([`set ${name}`, value])
      return true
    },
  })
  canvas.getContext = (() => context) as unknown as typeof canvas.getContext
  canvas.getBoundingClientRect = () => ({ left: 0, top: 0, width, height }) as DOMRect
  return {
    canvas,
    calls,
    /** What calls of a name were given. */
    given: (name: string) =>
      calls.filter(([called]) => called === name).map(([, ...given]) => given),
  }
}
