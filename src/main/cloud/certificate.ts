import {
  createHash,
  createPrivateKey,
  generateKeyPairSync,
  type KeyObject,
  randomBytes,
  sign,
  X509Certificate,
} from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFileSync } from '@main/files/whole-file'

export interface LocalCertificate {
  certificateFile: string
  keyFile: string
  pem: string
  /** Of the public key, in the form that the browser takes. */
  keyHash: string
}

const TAG = {
  integer: 0x02,
  bitString: 0x03,
  octetString: 0x04,
  objectId: 0x06,
  utf8String: 0x0c,
  utcTime: 0x17,
  generalizedTime: 0x18,
  sequence: 0x30,
  set: 0x31,
  dnsName: 0x82,
  version: 0xa0,
  extensions: 0xa3,
}

const ECDSA_WITH_SHA256 = objectId('2a8648ce3d040302')
const COMMON_NAME = objectId('550403')
const SUBJECT_ALT_NAME = objectId('551d11')
const VERSION_3 = 2

/** The certificate of the cloud service on this computer: made at the first start, and again when it is damaged. */
export function ensureLocalCertificate(folder: string): LocalCertificate {
  const certificateFile = join(folder, 'certificate.pem')
  const keyFile = join(folder, 'key.pem')
  const certificate = readCertificate(certificateFile, keyFile) ?? makeCertificate()

  function makeCertificate(): X509Certificate {
    const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' })
    const pem = createSelfSignedCertificate('localhost', keys)
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    writeWholeFileSync(keyFile, keys.privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: OWNER_ONLY_FILE })
    writeWholeFileSync(certificateFile, pem)
    return new X509Certificate(pem)
  }

  const publicKey = certificate.publicKey.export({ type: 'spki', format: 'der' })
  const keyHash = createHash('sha256').update(publicKey).digest('base64')
  return { certificateFile, keyFile, pem: certificate.toString(), keyHash }
}

function readCertificate(certificateFile: string, keyFile: string): X509Certificate | null {
  try {
    const certificate = new X509Certificate(readFileSync(certificateFile))
    return certificate.checkPrivateKey(createPrivateKey(readFileSync(keyFile))) ? certificate : null
  } catch {
    return null
  }
}

/**
 * A PEM certificate for one host name. It never runs out: whoever trusts it trusts this very key. Node.js reads
 * certificates but makes none, so this one is written out in DER, as RFC 5280 lays it out.
 */
export function createSelfSignedCertificate(
  host: string,
  { publicKey, privateKey }: { publicKey: KeyObject; privateKey: KeyObject },
): string {
  const algorithm = sequence(ECDSA_WITH_SHA256)
  const name = sequence(element(TAG.set, sequence(COMMON_NAME, text(TAG.utf8String, host))))
  const altNames = sequence(SUBJECT_ALT_NAME, element(TAG.octetString, sequence(text(TAG.dnsName, host))))
  // The first byte keeps the number positive and without a leading zero.
  const serialNumber = element(TAG.integer, Buffer.of(1), randomBytes(15))
  const body = sequence(
    element(TAG.version, element(TAG.integer, Buffer.of(VERSION_3))),
    serialNumber,
    algorithm,
    name,
    sequence(text(TAG.utcTime, '700101000000Z'), text(TAG.generalizedTime, '99991231235959Z')),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    element(TAG.extensions, sequence(altNames)),
  )
  const signature = element(TAG.bitString, Buffer.of(0), sign('sha256', body, privateKey))
  return new X509Certificate(sequence(body, algorithm, signature)).toString()
}

function element(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts)
  const { length } = content
  const lengthBytes = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff]
  return Buffer.concat([Buffer.of(tag, ...lengthBytes), content])
}

function sequence(...parts: Buffer[]): Buffer {
  return element(TAG.sequence, ...parts)
}

function text(tag: number, value: string): Buffer {
  return element(tag, Buffer.from(value))
}

function objectId(hex: string): Buffer {
  return element(TAG.objectId, Buffer.from(hex, 'hex'))
}
