import { audio, pickedAudio } from '@bridge/namespaces/audio'
import { giveFile } from '@main/files/give-file'
import { parseGrantedPath } from '@main/files/granted-paths'
import { computeSha256 } from '@main/files/sha256'
import type { Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { safeSend } from '@main/window/push'
import { AppError, errorMessage } from '@shared/errors'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { AudioExtractor, cleanupExtract, ExtractError, readExtractedAudio } from './extractor'

export function startAudio(): Stop {
  const extractor = new AudioExtractor()
  return serve(pickedAudio, {
    extract: {
      args: [z.string(), z.string()],
      async run(page, path, jobId) {
        const onProgress = (percent: number) => safeSend(page, audio.onExtractProgress, { jobId, percent })
        try {
          const extracted = await extractor.extractAudio(requirePicked(page, path), jobId, onProgress)
          return { ok: true, ...extracted, fileName: await giveFile(page, extracted.outputPath) }
        } catch (error) {
          const code = error instanceof ExtractError ? error.code : 'extraction_failed'
          return { ok: false, error: { code, message: errorMessage(error) } }
        }
      },
    },
    cancelExtract: { args: [z.string().catch('')], run: (_, jobId) => extractor.cancelExtract(jobId) },
    readExtractedAudio: {
      args: [z.string(), z.number().int().min(0).optional(), z.number().int().min(0).optional()],
      run: (_, path, start, end) => readExtractedAudio(path, start, end),
    },
    cleanupExtract: { args: [z.string().catch('')], run: (_, path) => cleanupExtract(path) },
    hashFile: { args: [z.string()], run: (page, path) => computeSha256(requirePicked(page, path)) },
  })
}

function requirePicked(page: ShellPage, path: string): string {
  const granted = parseGrantedPath(page, path, 'read')
  if (!granted) throw new AppError('BAD_INPUT', 'This file was not picked or dropped on this page')
  return granted
}
