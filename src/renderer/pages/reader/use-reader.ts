import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { ReaderPage, ReaderTab } from '@renderer/lib/reader/page'
import { createPlaybackClock } from '@renderer/lib/reader/playback-clock'
import { useState } from 'react'

export function useReader({ detail }: OpenRecording): { page: ReaderPage; tab: ReaderTab } {
  const [clock] = useState(createPlaybackClock)
  const [tab, openTab] = useState<ReaderTab>(detail.summaryMarkdown?.trim() ? 'summary' : 'transcript')
  const goTo = useGoTo()
  const page: ReaderPage = {
    clock,
    openTab,
    seek() {},
    play() {},
    showMoment() {
      openTab('transcript')
    },
    ask() {
      openTab('chat')
    },
    leave: () => goTo('/transcripts'),
  }
  return { page, tab }
}
