import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PUBLISHERS } from '@cloud/areas/downloads/sources'
import { NEWER_DATA } from '@shared/cloud/local-service'
import { errorCode, errorMessage } from '@shared/errors'
import { startCloudService } from './service'

const { QUORVEL_CLOUD_DATA_DIR, QUORVEL_CLOUD_CERT_FILE, QUORVEL_CLOUD_KEY_FILE, QUORVEL_MODELS_SOURCE } = process.env

function readCertificate() {
  if (!QUORVEL_CLOUD_CERT_FILE || !QUORVEL_CLOUD_KEY_FILE) return undefined
  return { cert: readFileSync(QUORVEL_CLOUD_CERT_FILE, 'utf8'), key: readFileSync(QUORVEL_CLOUD_KEY_FILE, 'utf8') }
}

try {
  const service = await startCloudService({
    dataDir: QUORVEL_CLOUD_DATA_DIR || join(homedir(), '.quorvel-cloud'),
    certificate: readCertificate(),
    downloads: {
      engineDir: join(fileURLToPath(import.meta.url), '../../engine'),
      modelsSource: QUORVEL_MODELS_SOURCE || undefined,
      // A folder of models is for computers that can't reach the publishers.
      publishers: QUORVEL_MODELS_SOURCE ? undefined : PUBLISHERS,
    },
    secret: process.env.QUORVEL_CLOUD_SECRET,
  })
  const end = () => void service.stop().finally(() => process.exit())
  process.once('SIGINT', end).once('SIGTERM', end)
  // The application holds the other end of this pipe, so the service never outlives it, however it ends.
  if (!process.argv.includes('--alone')) process.stdin.once('close', end).resume()

  console.log(JSON.stringify({ ...service.addresses, repair: service.store.repair }))
} catch (error) {
  console.error(`[Cloud] The service could not start: ${errorMessage(error)}`)
  if (errorCode(error) === NEWER_DATA) console.log(JSON.stringify({ failure: NEWER_DATA }))
  process.exitCode = 1
}
