import { verify } from 'node:crypto'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { refuseUpdate } from './refusal'
import { isVersion } from './release'

/** What the maker has signed. Size and hash tie it to exactly one package. */
const updateManifest = z.object({
  version: z.string().refine(isVersion),
  /** The system, processor and Node.js that its native parts are built for. */
  target: z.string(),
  releaseDate: z.string(),
  size: z.int(),
  sha256: z.string(),
})

export type UpdateManifest = z.infer<typeof updateManifest>

const signedManifest = z.object({ manifest: z.string(), signature: z.string().catch('') })

/** The feed's answer is the manifest's text and its Ed25519 signature. Nothing in it is read before that holds. */
export function readSignedManifest(answer: unknown, publicKey: string): UpdateManifest {
  const signed = signedManifest.safeParse(answer).data
  if (!signed) throw refuseUpdate('UPDATE_DAMAGED')
  const isSigned = verify(null, Buffer.from(signed.manifest), publicKey, Buffer.from(signed.signature, 'base64'))
  if (!isSigned) throw refuseUpdate('UPDATE_UNSIGNED')

  const manifest = parseJsonAs(updateManifest, signed.manifest)
  if (!manifest) throw refuseUpdate('UPDATE_DAMAGED')
  return manifest
}
