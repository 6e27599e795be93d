import { IconButton } from '@renderer/components/ui/IconButton'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { Pause, Play } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { tryWords } from './words'

export function SamplePlayButton() {
  const { t } = useT(tryWords)
  const [isPlaying, setIsPlaying] = useState(false)
  const element = useRef<HTMLAudioElement>(null)
  const address = useRef<Promise<string | null>>(undefined)
  useEffect(() => () => void address.current?.then((url) => url && URL.revokeObjectURL(url)), [])

  async function toggleSamplePlayback() {
    if (isPlaying) return element.current?.pause()
    address.current ??= loadSample()
    const url = await address.current
    if (!url || !element.current) return
    element.current.src ||= url
    await element.current.play().catch(warn)
  }

  return (
    <>
      <IconButton
        variant="soft"
        label={t(isPlaying ? 'localTryPause' : 'localTryPlay')}
        data-local-try-sample-play={isPlaying ? 'playing' : 'paused'}
        onClick={toggleSamplePlayback}
      >
        {isPlaying ? <Pause /> : <Play />}
      </IconButton>
      {/* biome-ignore lint/a11y/useMediaCaption: the test beside it writes out its words */}
      <audio
        ref={element}
        onPlay={() => setIsPlaying(true)}
        onPause={() => setIsPlaying(false)}
        onError={() => setIsPlaying(false)}
      />
    </>
  )
}

async function loadSample(): Promise<string | null> {
  const audio = (await desktop.offline.hub.getSampleAudio().catch(warn))?.audio
  return audio ? URL.createObjectURL(new Blob([new Uint8Array(audio.bytes)], { type: audio.mime })) : null
}

function warn(error: unknown): undefined {
  console.warn('[LocalTryCard] sample did not play:', error)
}
