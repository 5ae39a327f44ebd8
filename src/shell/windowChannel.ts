/**
 * Lets the windows of the application talk to each other under a name. Nothing where the browser
 * forbids it, as some do on pages that may not store anything.
 */
export function openWindowChannel<Message>(name: string, hear: (message: Message) => void) {
  try {
    const channel = new BroadcastChannel(name)
    channel.onmessage = ({ data }: MessageEvent<Message>) => hear(data)
    return {
      post: (message: Message) => channel.postMessage(message),
      close: () => channel.close(),
    }
  } catch (error) {
    console.warn('This window cannot hear the others:', error)
    return undefined
  }
}
