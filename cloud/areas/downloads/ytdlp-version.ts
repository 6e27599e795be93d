import { YTDLP_VERSION } from '@shared/models/engine-files'
import { HOUR, SECOND } from '@shared/time/durations'
import * as z from 'zod'

const TIMEOUT_MS = 3 * SECOND
/** GitHub allows 60 calls an hour without an account. */
const KEEP_MS = HOUR

const releaseSchema = z.object({ tag_name: z.string().regex(/^\d{4}(\.\d+){2,3}$/) })

/** Returns a function that gives the newest release's tag, or our pinned one when GitHub does not say. */
export function createYtdlpVersionReader(github: string | undefined): () => Promise<string> {
  let last: { at: number; version: Promise<string> } | undefined
  return async () => {
    if (!github) return YTDLP_VERSION
    if (!last || Date.now() - last.at > KEEP_MS) {
      last = { at: Date.now(), version: askGithub(github).catch(() => YTDLP_VERSION) }
    }
    return last.version
  }
}

async function askGithub(github: string): Promise<string> {
  const reply = await fetch(`${github}/repos/yt-dlp/yt-dlp/releases/latest`, {
    headers: { Accept: 'application/vnd.github+json' },
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  return releaseSchema.parse(await reply.json()).tag_name
}
