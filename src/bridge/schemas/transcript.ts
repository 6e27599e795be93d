import { QWEN3_TOGGLES } from '@shared/post-processing/toggles'
import * as z from 'zod'
import { id } from './common'

/** Which text of a transcript the changes are made to. */
export const targetSection = z.enum(['original', 'translated'])

export const toggleRequest = z.object({
  /** A cloud transcript, or a recording on this computer by its local or staging id. */
  transcriptId: id,
  toggles: z.array(z.enum(QWEN3_TOGGLES)),
  options: z
    .object({
      /** An English label or a code. A translation needs one. */
      targetLanguage: z.string().nullish(),
      targetSection: targetSection.nullish(),
      /** The text to work on when this computer has none of the transcript. */
      transcriptText: z.string().nullish(),
    })
    .default({}),
})
