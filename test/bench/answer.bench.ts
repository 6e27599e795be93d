/** How long a question to the recordings on this computer waits for its first word. */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { type Db, selectValue } from '@main/database/statements'
import { runProgram } from '@node/processes/run'
import type { LlmJobPayload } from '@shared/models/llm-job'
import { askPrompt } from '@shared/summary/ask-prompt'
import { makeLanguageModel } from '@test/data/scripts/language-models.mjs'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording, meetingSegments } from '@test/fixtures/local-recording'
import { makeReady } from '@test/fixtures/ready-models'
import { removeFolder } from '@test/fixtures/remove-folder'
import { signIn } from '@test/journeys/support/account-steps'
import { RunningApp, userDataDirOf } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { compare, type Figure } from './figures'

const ROUNDS = 3
const THREADS = 2
const RECORDINGS = 20
/**
 * The search is case-sensitive and the questions count from 1, so a question on the page such as
 * "What is point 1 of the budget?" cannot end the wait. The words must stay part of the first line
 * of ANSWER.
 */
const FIRST_WORDS = 'Point 0'
const ANSWER = Array.from({ length: 300 }, (_, index) => `- Point ${index} of the answer`).join('\n')

/** The model is in memory before the clock starts, as it is in the application after the first question. */
const BARE_PROGRAM = `
  import { readFileSync } from 'node:fs'
  import { getLlama, LlamaChatSession } from '${import.meta.resolve('node-llama-cpp')}'
  const [, , modelPath, promptFile] = process.argv
  const { system, prompt } = JSON.parse(readFileSync(promptFile, 'utf8'))
  const llama = await getLlama({ gpu: false, build: 'never', skipDownload: true })
  const model = await llama.loadModel({ modelPath })
  const context = await model.createContext({ sequences: 1, threads: ${THREADS} })
  const session = new LlamaChatSession({ contextSequence: context.getSequence(), systemPrompt: system })
  const start = performance.now()
  await session.prompt(prompt, { onTextChunk() { console.log(performance.now() - start); process.exit() } })`

/**
 * Fills the database, starts the application, signs in and asks one question off the clock. Then
 * `compare` gets two ways to measure: a question in the application, and the bare program with the
 * same model file and the prompt of the latest question.
 */
export default async function (): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const model = join(home, 'model.gguf')
  writeFileSync(model, makeLanguageModel('reads', ANSWER, { layers: 2, width: 512 }))
  writeFileSync(join(home, 'bare.mjs'), BARE_PROGRAM)
  const cloud = await TestCloud.create(join(home, 'cloud'))
  const account = await cloud.createAccount()
  // Stays open while the application runs, because `keepPrompt` reads the queue through it after
  // each first word.
  const db = keepRecordings(userDataDirOf(home), account.id, model)
  const app = new RunningApp({ home, apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    let asked = 0
    // The number goes up with each call, so the warm-up asks about point 1, the next call about
    // point 2, and no question repeats an earlier one.
    const ask = () => timeFirstWord(page, `What is point ${++asked} of the budget?`, () => keepPrompt(db, home))
    // Its time is dropped. It also writes prompt.json, which has to exist before the bare program
    // runs for the first time.
    await ask()
    const { ours, baseline, ratio } = await compare(ROUNDS, ask, async () => {
      // A new process loads the model for each measurement, but its clock starts after that, so
      // loading is not in the printed number. `cwd` makes the relative names of the script and the
      // prompt resolve.
      const { stdout } = await runProgram(process.execPath, ['bare.mjs', model, 'prompt.json'], {
        cwd: home,
        timeoutMs: null,
      })
      return Number(stdout)
    })
    const detail = `${Math.round(ours)} ms against ${Math.round(baseline)} ms`
    return [
      { name: 'the first word of an answer, against the bare model', value: ratio, unit: '×', atMost: 1.1, detail },
    ]
  } finally {
    // The application stops before the service it talks to. The folder goes last, since the
    // database and the model are in it.
    await app.dispose()
    await cloud.stop()
    db.close()
    await removeFolder(home)
  }
}

/**
 * Has to run before the application starts, so that the recordings, the model and the settings are
 * there when it opens. The recordings belong to the account that signs in later. The caller closes
 * the returned connection.
 */
function keepRecordings(userDataDir: string, userId: string, llm: string): Db {
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  makeReady(db, userDataDir, { llm, speech: null, embedding: null })
  // The same 2 threads that BARE_PROGRAM passes to `createContext`; different numbers would show
  // up in the ratio.
  writeSetting(db, 'cpu_threads_manual', `${THREADS}`)
  writeSetting(db, 'qwen3_context_size', '16384')
  // Makes meeting-0 to meeting-19. `timeFirstWord` waits for a text with this same count, so both
  // must use RECORDINGS.
  for (let index = 0; index < RECORDINGS; index++) {
    const recording = { clientStagingId: `meeting-${index}`, title: `Meeting ${index}`, segments: meetingSegments(100) }
    addLocalRecording(db, userDataDir, userId, recording, { sync_scope: 'local' })
  }
  return db
}

/** From the click until the word is on screen, with the search for passages. */
async function timeFirstWord(page: Page, question: string, onWord: () => void): Promise<number> {
  await page.evaluate(() => {
    location.hash = '/ask?on=computer'
  })
  // The chat before shows the same count, and has a box too.
  await page.getByRole('heading', { name: 'What would you like to know?' }).waitFor()
  await page.getByText(`Searches ${RECORDINGS} recordings on this computer.`).waitFor()
  await page.getByRole('textbox', { name: 'Your question' }).fill(question)
  // The clock runs inside the page, so messages between this program and the browser are not
  // counted. The text is checked once a frame, which makes the result exact to about one frame,
  // some 16 ms at 60 Hz.
  const ms = await page.getByRole('button', { name: 'Ask', exact: true }).evaluate(async (button, words) => {
    const start = performance.now()
    ;(button as HTMLElement).click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('#page')?.textContent?.includes(words))
    return performance.now() - start
  }, FIRST_WORDS)
  // Called once the time is taken, so the work of `keepPrompt` is not part of it, and before the
  // wait for the rest of the answer.
  onWord()
  // The next question must not compete with an answer that is still being written.
  await page.locator('#page [aria-busy=true]').waitFor({ state: 'detached' })
  return ms
}

/** For the bare model. */
function keepPrompt(db: Db, folder: string): void {
  // The highest rowid belongs to the job queued last, which is the question just asked.
  const json = selectValue<string>(db, 'SELECT payload_json FROM offline_llm_queue ORDER BY rowid DESC LIMIT 1')
  const { system, transcript = '', question = '' } = JSON.parse(json ?? '{}') as LlmJobPayload
  const prompt = askPrompt(transcript, question)
  // Each question overwrites the file, so the bare program answers the latest one.
  writeFileSync(join(folder, 'prompt.json'), JSON.stringify({ system, prompt }))
}
