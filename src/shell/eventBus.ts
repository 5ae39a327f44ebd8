/** Notices between parts of the application that do not know each other, with what they carry. */
export interface Events {
  'expert-mode-change': [on: boolean]
  'device-handler:device-removed': [path: string]
  'device-handler:auto-select-serial-device': [path: string]
  'device-handler:auto-select-usb-device': [path: string]
  'ports-input:change': [path: string]
  'ports-input:request-permission-serial': []
  'ports-input:request-permission-bluetooth': []
  'ports-input:request-permission-usb': []
  /** Before the page goes, and its link with it: what is said now still reaches the board. */
  'page-end': [say: (bytes: Uint8Array<ArrayBuffer>) => void]
  'autocomplete:build:start': []
  'autocomplete:build:stop': []
}

type Handler<E extends keyof Events> = (...values: Events[E]) => void
type Registration = { handler: unknown; once: boolean }

const registrations = new Map<keyof Events, Registration[]>()

function remove(event: keyof Events, gone: (registration: Registration) => boolean) {
  registrations.set(
    event,
    (registrations.get(event) ?? []).filter((one) => !gone(one)),
  )
}

function add(event: keyof Events, registration: Registration) {
  registrations.set(event, [...(registrations.get(event) ?? []), registration])
}

export const eventBus = {
  $on<E extends keyof Events>(event: E, handler: Handler<E>) {
    add(event, { handler, once: false })
  },

  $once<E extends keyof Events>(event: E, handler: Handler<E>) {
    add(event, { handler, once: true })
  },

  /** Removes a handler, or all of the event's. */
  $off<E extends keyof Events>(event: E, handler?: Handler<E>) {
    remove(event, (one) => handler === undefined || one.handler === handler)
  },

  /** Calls the handlers registered now, in their order. Their exceptions reach the sender. */
  $emit<E extends keyof Events>(event: E, ...values: Events[E]) {
    for (const registration of registrations.get(event) ?? []) {
      if (registration.once) remove(event, (one) => one === registration)
      ;(registration.handler as Handler<E>)(...values)
    }
  },
}
