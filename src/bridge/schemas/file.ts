import * as z from 'zod'
import { bytes } from './common'

/** Room for a day's transcript with its screenshots inside the document. */
export const MAX_HTML_CHARS = 50_000_000

export const pdfRequest = z.object({
  html: z.string().min(1).max(MAX_HTML_CHARS),
  footer: z.string().optional().catch(undefined),
})

export const saveDialogRequest = z.object({
  title: z.string().optional(),
  defaultPath: z.string().optional(),
  filters: z.array(z.object({ name: z.string(), extensions: z.array(z.string()) })).optional(),
})

export const writeRequest = z.object({
  /** A path that `showSaveDialog` returned to this page. */
  filePath: z.string(),
  content: z.union([z.string(), bytes]),
  encoding: z.string().optional(),
})
