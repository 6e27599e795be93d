/*
 * Draws the icon of the chat tab and counts the answers for a recording.
 */
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { MessageCircle, Sparkle } from 'lucide-react'
import { useCloudThread } from './use-cloud-thread'
import { useLocalThread } from './use-local-thread'

export function ChatTabIcon() {
  return (
    <span aria-hidden className="relative">
      <MessageCircle className="size-4" />
      <Sparkle className="absolute -end-1 -top-1 size-2.5 fill-aitx text-aitx" />
    </span>
  )
}

/**
 * Adds up both threads and leaves questions out: two cloud answers and one local answer give 3.
 */
export function useAnswerCount(recording: OpenRecording): number {
  const messages = [...useCloudThread(recording).messages, ...useLocalThread(recording).messages]
  return messages.filter(({ role }) => role === 'assistant').length
}
