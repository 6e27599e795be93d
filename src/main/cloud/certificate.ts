import { createHash, createPrivateKey, generateKeyPairSync, X509Certificate } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { OWNER_ONLY_FILE, OWNER_ONLY_FOLDER, writeWholeFileSync } from '@main/files/whole-file'
import { createSelfSignedCertificate } from './self-signed'

export interface LocalCertificate {
  certificateFile: string
  keyFile: string
  pem: string
  /** Of the public key, in the form that the browser takes. */
  keyHash: string
}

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
