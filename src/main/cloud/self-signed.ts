/** Node.js reads certificates but makes none, so this one is written out in DER, as RFC 5280 lays it out. */
import { type KeyObject, randomBytes, sign, X509Certificate } from 'node:crypto'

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

/** A PEM certificate for one host name. It never runs out: whoever trusts it trusts this very key. */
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
