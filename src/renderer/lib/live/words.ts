import { defineWords } from '@renderer/lib/i18n/define'

export const captureBannerWords = defineWords('desktop', {
  liveCaptureStoppedTitle: 'Audio capture stopped',
  liveCaptureStoppedBody: 'Your recording may not be getting sound. Open Quorvel to check it.',
  liveCaptureAutoStopped: 'Audio capture stopped, so the recording was ended.',
})

export const captionWords = defineWords('desktop', {
  liveCaptionsNotLive: 'Captions can be shown while something records.',
  liveCaptionsFailed: 'The captions could not be opened. Try again in a moment.',
  liveCaptionsBroke: 'The captions were closed by a fault. You can open them again.',
})
