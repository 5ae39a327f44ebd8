import { nativePlugin } from '@/shell/platform'

interface ListenerHandle {
  remove(): Promise<void>
}

/** What all plugins of the Android shell offer. */
interface AndroidPlugin {
  addListener<T>(event: string, handler: (detail: T) => void): Promise<ListenerHandle>
}

/** Plugins tell of most failures in their answer. */
export interface PluginAnswer {
  success: boolean
  error?: string
}

export function expectSuccess({ success, error }: PluginAnswer): void {
  if (!success) throw new Error(error ?? 'The plugin reports a failure')
}

/** Completes when all listeners are there. When one fails, none stays. */
export async function registerNativeListeners(
  registrations: Promise<ListenerHandle>[],
): Promise<void> {
  const results = await Promise.allSettled(registrations)
  const failed = results.find((result) => result.status === 'rejected')
  if (!failed) return
  for (const result of results) {
    if (result.status === 'rejected') continue
    await result.value
      .remove()
      .catch((error: unknown) => console.warn('A listener could not be removed:', error))
  }
  throw failed.reason
}

/** A plugin by name, with the operations that `T` lists. */
export function androidPlugin<T extends object>(name: string): T & AndroidPlugin {
  const plugin = nativePlugin(name)
  if (!plugin) throw new Error(`Native ${name} plugin is not available`)
  return plugin as T & AndroidPlugin
}

/**
 * Listens to a plugin for good. Whoever opens a link waits for what this gives, and fails with it,
 * so that no byte of the link is missed.
 */
export function listenTo(name: string, handlers: Record<string, (detail: never) => void>) {
  const listen = async ([event, handler]: [string, (detail: never) => void]) =>
    androidPlugin(name).addListener(event, (detail: never) => {
      try {
        handler(detail)
      } catch (error) {
        console.error(`${name} sent something wrong:`, error)
      }
    })
  const listening = registerNativeListeners(Object.entries(handlers).map(listen))
  listening.catch((error: unknown) => console.error(`Listening to ${name} failed:`, error))
  return listening
}
