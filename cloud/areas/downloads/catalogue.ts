/** The models that we offer. The addresses are their publishers', and all but a few name a fixed commit. */
import { offlineModelEntrySchema, offlineModelManifestSchema } from '@shared/models/catalogue'
import * as z from 'zod'
import catalogue from './catalogue.json'

/** A null digest is asked of the publisher at run time. Never guess one. */
const entrySchema = offlineModelEntrySchema.extend({ sha256: offlineModelEntrySchema.shape.sha256.nullable() })

export type CatalogueEntry = z.infer<typeof entrySchema>

export const CATALOGUE = offlineModelManifestSchema.extend({ models: z.array(entrySchema) }).parse(catalogue)
