/** The clip that comes with the application, for trying a speech model. */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hubSample, type SampleReference } from '@bridge/namespaces/offline/hub'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import * as z from 'zod'

const log = createLogger('hub-transcribe')

/**
 * A file of another shape makes `parse` throw, which `readCloudReference` turns into null.
 */
const referenceFile = z.object({
  references: z.array(
    z.object({
      /** Of the clip that was measured. */
      sha256: z.string(),
      text: z.string(),
      lengthSeconds: z.number(),
      tookSeconds: z.number(),
      measuredAt: z.string(),
    }),
  ),
})

/**
 * Without a name this is the audio clip. The JSON with the references lies in the same folder.
 */
export function getSamplePath(name = 'sample-en.wav'): string {
  return join(getShell().app.getFolder('resources'), 'samples', name)
}

export function serveSample(): Unsubscribe {
  return serve(hubSample, {
    getSampleAudio: valueOr({}, async () => ({ audio: { bytes: await readFile(getSamplePath()), mime: 'audio/wav' } })),
    // Needs no fallback value, because `readCloudReference` catches its own failures and resolves
    // to null.
    getSampleCloudReference: async () => ({ reference: await readCloudReference() }),
  })
}

async function readCloudReference(): Promise<SampleReference | null> {
  try {
    const text = await readFile(getSamplePath('sample-cloud-reference.json'), 'utf8')
    // The digest ties a reference to the exact bytes of the clip. Once the clip is replaced no
    // entry matches, and the answer is null instead of figures measured on other sound. The
    // comparison is strict, so the file must hold lower-case hex.
    const digest = createHash('sha256')
      .update(await readFile(getSamplePath()))
      .digest('hex')
    return referenceFile.parse(JSON.parse(text)).references.find(({ sha256 }) => sha256 === digest) ?? null
  } catch (error) {
    // A missing file, broken JSON and an unreadable clip all end here. A digest without a match
    // logs nothing.
    log.warn('sample cloud reference unreadable:', errorMessage(error))
    return null
  }
}
