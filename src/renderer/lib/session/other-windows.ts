import type { Unsubscribe } from '@shared/events'
import { getCurrentUserId } from './current-user'

/** Tells the other windows of the same user about a change that the main process does not announce. */
export function channelToOtherWindows<Message>(name: string) {
  const channel = new BroadcastChannel(name)
  return {
    broadcast: (message: Message): void => channel.postMessage({ userId: getCurrentUserId(), message }),
    listen(listener: (message: Message) => void): Unsubscribe {
      const onMessage = ({ data }: MessageEvent<{ userId: string | null; message: Message }>) => {
        if (data.userId === getCurrentUserId()) listener(data.message)
      }
      channel.addEventListener('message', onMessage)
      return () => channel.removeEventListener('message', onMessage)
    },
  }
}
