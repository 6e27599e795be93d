/** Plays the samples of a list, one at a time. */

import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { Play, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { voiceDesktopWords, voiceWords } from './words'

interface PlayerState {
  /** The keys of the sounds, as the list calls them. */
  playing: string | null
  loading: string | null
}

const SILENT: PlayerState = { playing: null, loading: null }

export type SamplePlayer = ReturnType<typeof useSamplePlayer>

/** The sound stops when its list goes away. */
export function useSamplePlayer() {
  const { t } = useT(voiceDesktopWords)
  const [state, setState] = useState(SILENT)
  const [player] = useState(() => new Player(setState))
  useEffect(() => player.stop, [player])
  return {
    ...state,
    play: (key: string, load: () => Promise<Blob>) =>
      player.play(key, load, () => notify('error', t('voiceSamplePlayFailed'))),
    stop: player.stop,
  }
}

class Player {
  #current: { audio: HTMLAudioElement; url: string } | null = null
  /** Every play and every stop begins a new turn. What an earlier one still waits for is dropped. */
  #turn = 0

  constructor(private readonly show: (state: PlayerState) => void) {}

  readonly stop = () => {
    this.#turn++
    this.#current?.audio.pause()
    if (this.#current) URL.revokeObjectURL(this.#current.url)
    this.#current = null
    this.show(SILENT)
  }

  async play(key: string, load: () => Promise<Blob>, onFailure: () => void): Promise<void> {
    this.stop()
    const turn = this.#turn
    const isCurrent = () => turn === this.#turn
    this.show({ playing: null, loading: key })
    try {
      const sound = await load()
      if (!isCurrent()) return
      const url = URL.createObjectURL(sound)
      const audio = new Audio(url)
      this.#current = { audio, url }
      audio.onended = () => isCurrent() && this.stop()
      await audio.play()
      if (isCurrent()) this.show({ playing: key, loading: null })
    } catch (error) {
      if (!isCurrent()) return
      console.warn('[People] voice sample did not play:', error)
      this.stop()
      onFailure()
    }
  }
}

interface PlaySampleButtonProps {
  player: SamplePlayer
  /** Tells this sound from the others of the list. */
  soundKey: string
  load(): Promise<Blob>
  /** What is played, for screen readers. */
  label: string
  /** A word beside the icon. */
  children?: string
}

export function PlaySampleButton({ player, soundKey, load, label, children }: PlaySampleButtonProps) {
  const { t } = useT(voiceWords)
  const isPlaying = player.playing === soundKey
  const icon = isPlaying ? <Square className="size-3 fill-current" /> : <Play className="size-3 fill-current" />
  const playOrStop = () => (isPlaying ? player.stop() : void player.play(soundKey, load))
  if (children) {
    return (
      <Button
        size="sm"
        variant="ghost"
        aria-label={isPlaying ? t('recStopPlaying') : label}
        loading={player.loading === soundKey}
        onClick={playOrStop}
      >
        {icon}
        {children}
      </Button>
    )
  }
  return (
    <IconButton
      size="sm"
      variant="soft"
      label={isPlaying ? t('recStopPlaying') : label}
      loading={player.loading === soundKey}
      onClick={playOrStop}
      className="rounded-round"
    >
      {icon}
    </IconButton>
  )
}
