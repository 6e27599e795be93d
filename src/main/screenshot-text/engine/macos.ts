/*
 * Reads text on macOS by running osascript with an embedded script that calls the Vision
 * framework. Each image is written to a temporary folder, the script gets its path, and the line
 * of JSON that it prints is parsed into a text or an error. Images share nothing but the abort
 * signal, so several can be read at once and one stop ends them all.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { withTemporaryFolder } from '@main/files/temporary'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { runProgram } from '@node/processes/run'
import { isRecord, parseJson } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import type { OcrEngine, RecognisedText } from './engine'

/**
 * The raw string keeps the `\n` in the last step as two characters for the script to interpret.
 * Otherwise a real line break would split the quoted text and the script would not parse.
 */
const MAC_OCR_SCRIPT = String.raw`
ObjC.import('Foundation')
ObjC.import('Vision')

function readText(path) {
  const request = $.VNRecognizeTextRequest.alloc.init
  request.recognitionLevel = 0
  request.usesLanguageCorrection = true
  if (request.respondsToSelector('setAutomaticallyDetectsLanguage:')) request.automaticallyDetectsLanguage = true
  const file = $.NSURL.fileURLWithPath(path)
  const handler = $.VNImageRequestHandler.alloc.initWithURLOptions(file, $.NSDictionary.dictionary)
  const error = Ref()
  if (!handler.performRequestsError($.NSArray.arrayWithObject(request), error)) {
    throw new Error(ObjC.unwrap(error[0].localizedDescription))
  }
  const lines = ObjC.unwrap(request.results) || []
  return lines.map((line) => ObjC.unwrap(line.topCandidates(1).firstObject.string)).join('\n')
}

function run([path]) {
  try {
    return JSON.stringify({ ok: true, text: readText(path), language: null })
  } catch (error) {
    return JSON.stringify({ ok: false, error: String(error.message || error) })
  }
}
`

function macHelperArgs(imagePath: string): string[] {
  return ['-l', 'JavaScript', '-e', MAC_OCR_SCRIPT, imagePath]
}

/** Null when the program gave no answer. */
export function parseMacOutput(output: string): ({ ok: true } & RecognisedText) | { ok: false; error: string } | null {
  const lines = output.split('\n').map((line) => line.trim())
  // Searching from the end skips warnings that were printed before the answer.
  const answer = parseJson(lines.findLast((line) => line.startsWith('{')))
  if (!isRecord(answer)) return null
  const { ok, text, language, error } = answer
  if (ok !== true) return { ok: false, error: typeof error === 'string' && error ? error : 'OCR failed' }
  return {
    ok,
    text: typeof text === 'string' ? text : '',
    language: typeof language === 'string' ? language : null,
  }
}

/** Runs a script of the system for each image. */
export class MacOcrEngine implements OcrEngine {
  readonly kind = 'macos-vision'
  #running = new AbortController()

  recognize(image: Uint8Array): Promise<RecognisedText> {
    // Taken before anything is awaited, so a stop right after this call still reaches the image,
    // even if its program has not started.
    const { signal } = this.#running
    return withTemporaryFolder(async (folder) => {
      const path = join(folder, 'image')
      await writeFile(path, image, { mode: OWNER_ONLY_FILE })
      const { stdout, stderr } = await runProgram('osascript', macHelperArgs(path), { timeoutMs: MINUTE, signal })
      const answer = parseMacOutput(stdout)
      if (!answer) throw new Error(`OCR gave no answer: ${stderr.trim()}`)
      if (!answer.ok) throw new Error(answer.error)
      return { text: answer.text, language: answer.language }
    })
  }

  stop(): void {
    // An aborted signal stays aborted, so later images need a new controller.
    this.#running.abort()
    this.#running = new AbortController()
  }
}
