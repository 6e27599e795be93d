/** Unpacks and makes the tests' models and speech, once, in set-up's cache. */
import { createHash } from 'node:crypto'
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { projectDir } from '../../../scripts/project.mjs'
import { cacheDir, makeOnce } from '../../../scripts/setup-cache.mjs'
import { composeSpeech } from './compose-speech.mjs'
import { makeLanguageModel } from './language-models.mjs'
import { say } from './say.mjs'

const sourceDir = join(projectDir, 'test/data')

export const testDataDir = join(cacheDir, `test-data-${fingerprintSources()}`)

export async function ensureTestData() {
  if (!existsSync(testDataDir)) console.log('Preparing the test data …')
  await makeOnce(testDataDir, (output) => {
    unpack(output)
    writeLanguageModels(join(output, 'models'))
    const speech = join(output, 'speech')
    const readList = (/** @type {string} */ name) => JSON.parse(readFileSync(join(speech, name), 'utf8'))
    composeSpeech(readList('people-en.json'), join(speech, 'people-en.wav'))
    say(readList('long-meeting.json'), join(speech, 'long-meeting.wav'))
  })
}

/** Every test file that uses the data computes this, so the large files count by their size alone. */
function fingerprintSources() {
  const hash = createHash('sha256')
  for (const name of listFiles(sourceDir).filter((name) => !name.endsWith('.md'))) {
    const file = join(sourceDir, name)
    hash.update(name).update(name.endsWith('.gz') ? String(statSync(file).size) : readFileSync(file))
  }
  return hash.digest('hex').slice(0, 12)
}

/** @param {string} output */
function unpack(output) {
  for (const folder of ['models', 'speech']) cpSync(join(sourceDir, folder), join(output, folder), { recursive: true })
  for (const name of listFiles(output).filter((name) => name.endsWith('.gz'))) {
    writeFileSync(join(output, name.slice(0, -3)), gunzipSync(readFileSync(join(output, name))))
    rmSync(join(output, name))
  }
}

/** @param {string} folder */
function writeLanguageModels(folder) {
  const answer = readFileSync(join(folder, 'answer.txt'), 'utf8')
  const models = { answers: {}, slow: { layers: 8, width: 512 }, crashes: { crashes: true } }
  for (const [name, options] of Object.entries(models)) {
    writeFileSync(join(folder, `${name}.gguf`), makeLanguageModel(name, answer, options))
  }
}

/** @param {string} folder */
function listFiles(folder) {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  return names.filter((name) => statSync(join(folder, name)).isFile()).sort()
}
