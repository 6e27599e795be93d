import { join } from 'node:path'
import { notFound, Refusal } from '@cloud/http/refusal'
import { openRouter } from '@cloud/http/router'
import { sendFile } from '@cloud/http/send-file'
import {
  DOWNLOADS_PATH,
  type LatestYtdlp,
  MODEL_MANIFEST_NAME,
  MODELS_PATH,
  YTDLP_LATEST_PATH,
} from '@shared/cloud/downloads'
import { offlineModelEntrySchema } from '@shared/models/catalogue'
import { SILERO_GGML, SILERO_ONNX, WHISPER_CPP_LINUX_VERSION, YTDLP_VERSION } from '@shared/models/engine-files'
import { HOUR, SECOND } from '@shared/time/durations'
import type { Context } from 'hono'
import * as z from 'zod'
import { DigestResolver } from './digests'
import { buildManifest } from './manifest'
import type { DownloadSources } from './sources'

/** There is no Vulkan build: its 404 makes the application install this one. */
const ENGINE_FILES = ['whisper-linux-x64.zip', 'whisper-linux-x64.zip.sha256']
const ENGINE_NOT_BUILT =
  'The speech engine has not been built on this computer. Install cmake, make and g++, then run npm start again.'

const GITHUB_TIMEOUT_MS = 3 * SECOND
/** GitHub allows 60 calls an hour without an account. */
const KEEP_VERSION_MS = HOUR

const releaseSchema = z.object({ tag_name: z.string().regex(/^\d{4}(\.\d+){2,3}$/) })

/** Models, the speech engine and the version of yt-dlp, all without sign-in. */
export function downloadRoutes({ engineDir, modelsSource, publishers, digestWaitMs }: DownloadSources) {
  const digests = new DigestResolver(publishers?.hub, digestWaitMs)
  const readYtdlpVersion = createYtdlpVersionReader(publishers?.github)
  const sendEngineFile = async (c: Context, name: string) =>
    (await sendFrom(c, modelsSource, name)) ?? sendFrom(c, engineDir, name)

  return openRouter()
    .get(`${MODELS_PATH}/${MODEL_MANIFEST_NAME}`, async (c) => {
      const modelsUrl = new URL(MODELS_PATH, c.req.url).href
      return c.json(
        await buildManifest({ modelsSource, modelsUrl, complete: (entries) => digests.complete(c.var.store, entries) }),
      )
    })
    .get(`${MODELS_PATH}/:name`, async (c) => {
      const name = offlineModelEntrySchema.shape.filename.safeParse(c.req.param('name'))
      const reply = name.success && (await sendFrom(c, modelsSource, name.data))
      if (!reply) throw notFound('Model')
      return reply
    })
    .get(`${DOWNLOADS_PATH}/engine/whisper-cpp/${WHISPER_CPP_LINUX_VERSION}/:name`, async (c) => {
      const name = c.req.param('name')
      if (!ENGINE_FILES.includes(name)) throw new Refusal(404, 'NOT_FOUND', 'No such build is published.')
      const reply = await sendEngineFile(c, name)
      if (!reply) throw new Refusal(404, 'ENGINE_NOT_BUILT', ENGINE_NOT_BUILT)
      return reply
    })
    .get(`${DOWNLOADS_PATH}/silero/:name`, async (c) => {
      const file = [SILERO_GGML, SILERO_ONNX].find(({ name }) => name === c.req.param('name'))
      if (!file) throw notFound('Model')
      return (await sendEngineFile(c, file.name)) ?? c.redirect(file.url)
    })
    .get(YTDLP_LATEST_PATH, async (c) => c.json<LatestYtdlp>({ version: await readYtdlpVersion() }))
}

async function sendFrom(c: Context, folder: string | undefined, name: string): Promise<Response | null> {
  return folder ? sendFile(c, join(folder, name)) : null
}

/** Returns a function that gives the newest release's tag, or our pinned one when GitHub does not say. */
function createYtdlpVersionReader(github: string | undefined): () => Promise<string> {
  let last: { at: number; version: Promise<string> } | undefined
  return async () => {
    if (!github) return YTDLP_VERSION
    if (!last || Date.now() - last.at > KEEP_VERSION_MS) {
      last = { at: Date.now(), version: askGithub(github).catch(() => YTDLP_VERSION) }
    }
    return last.version
  }
}

async function askGithub(github: string): Promise<string> {
  const reply = await fetch(`${github}/repos/yt-dlp/yt-dlp/releases/latest`, {
    headers: { Accept: 'application/vnd.github+json' },
    signal: AbortSignal.timeout(GITHUB_TIMEOUT_MS),
  })
  return releaseSchema.parse(await reply.json()).tag_name
}
