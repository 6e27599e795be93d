/** The catalogue of the files that Local Mode runs on, as the cloud service serves it. */
import * as z from 'zod'

export const offlineModelEntrySchema = z.object({
  id: z.string().min(1),
  kind: z.enum(['transcription', 'llm', 'speech-llm', 'streaming-asr', 'diarization']),
  /** Becomes a path in the models folder, so it is a plain name. */
  filename: z.string().regex(/^\w[\w.+-]*$/),
  size_bytes: z.int().positive(),
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
  url: z.string(),
  license: z.string(),
  attribution: z.string(),
  min_ram_gb: z.number(),
  recommended_ram_gb: z.number(),
  languages: z.array(z.string()),
  preset_tier: z.enum(['lite', 'standard', 'quality']),
  /** For one file of a model that has several: the model's id, and which file it is. */
  bundle_id: z.string().optional(),
  bundle_part: z.enum(['encoder', 'decoder', 'joiner', 'tokens']).optional(),
})

export const offlineModelManifestSchema = z.object({
  /** A date and a sequence number, such as "2026-05-23-001". */
  version: z.string(),
  published_at: z.string(),
  models: z.array(offlineModelEntrySchema).min(1),
})

export type OfflineModelEntry = z.infer<typeof offlineModelEntrySchema>
export type OfflineModelManifest = z.infer<typeof offlineModelManifestSchema>
export type OfflineModelKind = OfflineModelEntry['kind']
