import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Refusal } from '@cloud/http/refusal'
import { MODEL_MANIFEST_NAME } from '@shared/cloud/downloads'
import { parseJson } from '@shared/json'
import {
  type OfflineModelEntry,
  type OfflineModelManifest,
  offlineModelEntrySchema,
  offlineModelManifestSchema,
} from '@shared/models/catalogue'
import * as z from 'zod'
import catalogueFile from './catalogue.json'

interface ManifestOptions {
  modelsSource: string | undefined
  /** The address under which this service serves the files of `modelsSource`. */
  modelsUrl: string
  complete(entries: CatalogueEntry[]): Promise<OfflineModelEntry[]>
}

/** A null digest is asked of the publisher at run time. Never guess one. */
const entrySchema = offlineModelEntrySchema.extend({ sha256: offlineModelEntrySchema.shape.sha256.nullable() })

export type CatalogueEntry = z.infer<typeof entrySchema>

const catalogueSchema = offlineModelManifestSchema.extend({ models: z.array(entrySchema) })
let catalogue: z.infer<typeof catalogueSchema> | undefined

/** The models that we offer. The addresses are their publishers', and all but a few name a fixed commit. */
export function getCatalogue(): z.infer<typeof catalogueSchema> {
  catalogue ??= catalogueSchema.parse(catalogueFile)
  return catalogue
}

/** The manifest of `modelsSource` when it has one, else our catalogue without the entries whose digest is unknown. */
export async function buildManifest(options: ManifestOptions): Promise<OfflineModelManifest> {
  const { modelsSource, modelsUrl, complete } = options
  const servedHere = (entry: OfflineModelEntry) => ({ ...entry, url: `${modelsUrl}/${entry.filename}` })
  const own = modelsSource ? readOwnManifest(join(modelsSource, MODEL_MANIFEST_NAME)) : null
  if (own) return { ...own, models: own.models.map(servedHere) }

  const models = (await complete(getCatalogue().models)).map((entry) =>
    modelsSource && existsSync(join(modelsSource, entry.filename)) ? servedHere(entry) : entry,
  )
  return { ...getCatalogue(), models }
}

/** The entries whose file is in `modelsSource`. */
export function listSourceModels(modelsSource: string): CatalogueEntry[] {
  const { models } = readOwnManifest(join(modelsSource, MODEL_MANIFEST_NAME)) ?? getCatalogue()
  return models.filter(({ filename }) => existsSync(join(modelsSource, filename)))
}

function readOwnManifest(file: string): OfflineModelManifest | null {
  if (!existsSync(file)) return null
  const manifest = offlineModelManifestSchema.safeParse(parseJson(readFileSync(file, 'utf8')))
  if (manifest.success) return manifest.data
  throw new Refusal(500, 'BAD_MANIFEST', `${file} is not a model catalogue: ${z.prettifyError(manifest.error)}`)
}
