import * as z from 'zod'
import { bytes } from './common'

const text = (maxLength: number) => z.string().max(maxLength)

export const inPersonVoice = z.object({
  name: text(200).regex(/[\p{L}\p{N}]/u),
  consentTranscript: text(5000),
  cardVersion: text(100),
  personKey: text(300).nullable(),
  sessionId: text(200).nullable(),
  consentClip: bytes,
  sample: bytes,
  language: text(35),
  recognizer: text(100),
  allDevices: z.boolean(),
})

/** Of People. */
export const personRef = z.object({ key: text(300), name: text(200) })

export const withdrawEmail = z.object({ id: text(200), email: text(320), language: text(35) })
