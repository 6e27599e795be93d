import { verify } from 'node:crypto'
import { isRecord, parseJson } from '@shared/json'
import { refuseUpdate } from './refusal'
import { isVersion } from './version'

/** What the maker has signed. Size and hash tie it to exactly one package. */
export interface UpdateManifest {
  version: string
  /** The system, processor and Node.js that its native parts are built for. */
  target: string
  releaseDate: string
  size: number
  sha256: string
}

/** The feed's response is the manifest's text and its Ed25519 signature. Nothing in it is read before that holds. */
export function readSignedManifest(response: unknown, publicKey: string): UpdateManifest {
  const { manifest, signature }: Record<string, unknown> = isRecord(response) ? response : {}
  if (typeof manifest !== 'string') throw refuseUpdate('UPDATE_DAMAGED')
  const isSigned =
    typeof signature === 'string' && verify(null, Buffer.from(manifest), publicKey, Buffer.from(signature, 'base64'))
  if (!isSigned) throw refuseUpdate('UPDATE_UNSIGNED')

  const fields = parseJson(manifest)
  if (!isManifest(fields)) throw refuseUpdate('UPDATE_DAMAGED')
  return fields
}

function isManifest(value: unknown): value is UpdateManifest {
  if (!isRecord(value)) return false
  const { version, target, releaseDate, size, sha256 } = value
  const texts = [target, releaseDate, sha256]
  return isVersion(version) && Number.isSafeInteger(size) && texts.every((text) => typeof text === 'string')
}
