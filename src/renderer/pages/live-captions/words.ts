import { defineWords } from '@renderer/lib/i18n/define'

export const liveCaptionsWords = defineWords('desktop', {
  liveCaptionsIdle: 'Captions appear here as people speak',
  liveCaptionsPaused: 'Paused',
  liveCaptionsYou: 'You',
  liveCaptionsSmaller: 'Smaller text',
  liveCaptionsLarger: 'Larger text',
  liveCaptionsOpacity: 'Opacity',
  liveCaptionsLight: 'Dark text on light',
  liveCaptionsDark: 'Light text on dark',
  liveCaptionsByWords: 'Show each word as it comes',
  liveCaptionsByLines: 'Show words in short phrases',
  liveCaptionsRememberVoice: 'Remember a voice',
  liveCaptionsClose: 'Close captions',
  liveCaptionsResize: 'Drag to change the size',
})
