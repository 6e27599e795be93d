/*
 * Runs the macOS `xattr` program on one file and reduces the outcome to a log line or to silence.
 */
import { createLogger } from '@node/log'
import { runProgram } from '@node/processes/run'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'

const log = createLogger('yt-dlp')

/** macOS refuses to start a downloaded program that carries this attribute. Never rejects. */
export async function stripQuarantineMac(path: string): Promise<void> {
  const { exitCode, stderr } = await runProgram('xattr', ['-d', 'com.apple.quarantine', path], {
    timeoutMs: 10 * SECOND,
  }).catch((error: unknown) => ({ exitCode: null, stderr: errorMessage(error) }))
  // Failure because the attribute is absent is not logged, since the file is then already as
  // wanted.
  if (exitCode === 0) log.info('Stripped com.apple.quarantine xattr')
  else if (!/No such xattr|ENOATTR/i.test(stderr)) log.warn(`Could not strip quarantine xattr (non-fatal): ${stderr}`)
}
