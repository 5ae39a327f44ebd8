type Listener<T> = (detail: T) => void

/**
 * Something whose events others listen to. Listeners are called at once, in the order in which they
 * came; one that is added twice is called once.
 */
export class Emitter<Events extends object> {
  private readonly listeners = new Map<keyof Events, Map<Listener<never>, { once: boolean }>>()

  on<E extends keyof Events>(event: E, listener: Listener<Events[E]>): void {
    this.add(event, listener, false)
  }

  once<E extends keyof Events>(event: E, listener: Listener<Events[E]>): void {
    this.add(event, listener, true)
  }

  off<E extends keyof Events>(event: E, listener: Listener<Events[E]>): void {
    this.listeners.get(event)?.delete(listener)
  }

  /** Calls the listeners registered now. One that fails must not keep the bytes from the others. */
  dispatch<E extends keyof Events>(event: E, detail: Events[E]): void {
    for (const [listener, { once }] of [...(this.listeners.get(event) ?? [])]) {
      if (once) this.listeners.get(event)?.delete(listener)
      try {
        ;(listener as Listener<Events[E]>)(detail)
      } catch (error) {
        console.error(`A listener to "${String(event)}" failed:`, error)
      }
    }
  }

  private add<E extends keyof Events>(event: E, listener: Listener<Events[E]>, once: boolean) {
    const listeners = this.listeners.get(event) ?? new Map<Listener<never>, { once: boolean }>()
    if (!listeners.has(listener)) listeners.set(listener, { once })
    this.listeners.set(event, listeners)
  }
}
