/** More than the window can show at a readable size. */
export const LIVE_CAPTION_MAX_BLOCKS = 12
export const LIVE_CAPTION_MAX_CHARS = 1200

/** What a recording page sends to the captions window: the words that are heard now, as blocks of one speaker each. */
export interface LiveCaptionFrame {
  lines: LiveCaptionLine[]
  paused: boolean
  /** Null while nobody speaks. Absent when the recording has no live speaker labels. */
  speakingNow?: CaptionSpeaker | null
}

export interface LiveCaptionLine {
  text: string
  /** Words that may still change. */
  tail: string
  /** The same across frames. */
  id?: string
  live?: true
  /** How many words were cut from its front so far. */
  cut?: number
  speaker?: CaptionSpeaker
}

export interface CaptionSpeaker {
  label: string
  name: string | null
  you: boolean
}

export interface CaptionSettings {
  fontPx: number
  opacity: number
  theme: 'light' | 'dark'
  /** `words` shows each as it comes, `lines` in short phrases that no longer change. */
  flow: 'words' | 'lines'
}
