type HearingInput = 'remote-mic' | 'hearing-device'

/** "Roger's headset" is somebody's headset. */
const REMOTE_MICROPHONE =
  /\b(roger(?!['’]s)|neck ?loop|compilot|partner ?mic|mini ?mic|remote ?mic(rophone)?|multi ?mic)\b/i

const HEARING_DEVICE_WORDS = [
  'hearing|hearlink|cochlear|nucleus|kanso|med-?el|advanced bionics|naida|phonak|audeo',
  'oticon|resound|starkey|signia|widex|unitron|bernafon|beltone|rexton|hansaton',
]
const HEARING_DEVICE = new RegExp(`\\b(${HEARING_DEVICE_WORDS.join('|')})\\b`, 'i')

/** Whether an input's label names a part of a hearing system. */
export function classifyHearingInput(label: string): HearingInput | null {
  const unaccented = label.normalize('NFD').replace(/[\u0300-\u036f]/g, '')
  if (REMOTE_MICROPHONE.test(unaccented)) return 'remote-mic'
  return HEARING_DEVICE.test(unaccented) ? 'hearing-device' : null
}
