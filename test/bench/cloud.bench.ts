/*
 * Times the cloud service with a library of 10,000 recordings, first over HTTP and then as a
 * program that starts. `measureLibrary` seeds a test service, reads its lists, lets the search
 * index catch up, and only then times the searches. It stops that service but leaves its data in
 * the folder, where `measureStart` spawns the built service again and again. The text comes from a
 * generator with a fixed seed, so each run searches the same words.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { ensureLocalCertificate } from '@main/cloud/certificate'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, median, time } from './figures'

const RECORDINGS = 10_000

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    // The order matters: the start is timed on the store that the first measurement has filled and
    // closed. The folder goes only after both, also when one of them fails.
    return [...(await measureLibrary(folder)), await measureStart(folder)]
  } finally {
    await removeFolder(folder)
  }
}

async function measureLibrary(dataDir: string): Promise<Figure[]> {
  const cloud = await TestCloud.create(dataDir)
  const account = await cloud.createAccount()
  const seeding = await time(() => seedTranscripts(cloud, account, recordingsOfTenMinutes()))
  const headers = { Authorization: `Bearer ${cloud.signIn(account).access_token}` }
  const read = async <Reply>(path: string) => {
    const reply = await fetch(`${cloud.url}/api/v1/protected${path}`, { headers })
    return (await reply.json()) as Reply
  }
  // Each request needs the cursor from the reply before it, so the pages are read one after
  // another until `nextCursor` is null.
  const all = await time(async () => {
    for (let cursor: string | null = ''; cursor !== null; ) {
      cursor = (await read<TranscriptsPage>(`/transcripts?cursor=${cursor}`)).nextCursor
    }
  })
  const first = await read<TranscriptsPage>('/transcripts')
  const medianOf = async (path: string) => {
    const times: number[] = []
    for (let round = 0; round < 9; round++) times.push(await time(() => read(path)))
    return median(times)
  }
  const firstPage = await medianOf('/transcripts')
  // Sends back the version from the page read above. Nothing is written between the two, so it is
  // still the current one.
  const unchanged = await medianOf(`/transcripts?version=${first.version}`)
  // Any change has the service index what is new.
  await cloud.call(account, 'POST', '/events', { name: 'bench' })
  // The searches below need a complete index, so this waits until no document is stale. It looks
  // every 20 ms, and the figure is no finer than that.
  const indexing = await time(async () => {
    while (cloud.service.store.get('SELECT 1 FROM search_documents WHERE is_stale')) await sleep(20)
  })
  const figures = [
    { name: 'all pages of 10,000 recordings', value: all, unit: 'ms', detail: `seeded in ${Math.round(seeding)} ms` },
    {
      name: 'the first page of 10,000 recordings',
      value: firstPage,
      unit: 'ms',
      detail: `${Math.round(JSON.stringify(first).length / 1024)} kB`,
    },
    { name: 'the answer that 10,000 recordings have not changed', value: unchanged, unit: 'ms' },
    { name: 'a word in the text of 10,000 recordings', value: await medianOf('/search?q=word42'), unit: 'ms' },
    { name: 'a letter that is in all of them', value: await medianOf('/search?q=w'), unit: 'ms' },
    {
      name: 'the moments at which a word is said',
      value: await medianOf('/search?q=word42&include=moments'),
      unit: 'ms',
      detail: `indexed in ${Math.round(indexing)} ms after the seeding`,
    },
    { name: 'the suggestions for 10,000 recordings', value: await time(() => read('/suggestions')), unit: 'ms' },
  ]
  await cloud.stop()
  return figures
}

/** Their words are spread as in speech: a few are said in every recording, most in very few. */
function recordingsOfTenMinutes() {
  let seed = 1
  const random = () => {
    // The product stays below 48,271 × 2^31, about 10^14, which a double holds exactly. The seed
    // never becomes 0, so the result lies strictly between 0 and 1.
    seed = (seed * 48_271) % 2_147_483_647
    return seed / 2_147_483_647
  }
  // A power of a uniform number favours low ones: 0 gives 1, 0.5 gives 141, and close to 1 gives
  // 19,999. With 1,500 words in a recording, `word1` comes up about 105 times and `word42`, which
  // the searches use, between three and four times.
  const sayLine = () => Array.from({ length: 10 }, () => `word${Math.floor(20_000 ** random())}`).join(' ')
  return Array.from({ length: RECORDINGS }, () => ({
    durationSec: 600,
    segments: Array.from({ length: 150 }, (_, index) => ({
      start: index * 4000,
      end: index * 4000 + 3900,
      speaker: 'A',
      text: sayLine(),
    })),
  }))
}

async function measureStart(dataDir: string): Promise<Figure> {
  const { certificateFile, keyFile } = ensureLocalCertificate(dataDir)
  // This becomes the whole environment of the child, which inherits nothing from the benchmark's
  // own.
  const env = {
    QUORVEL_CLOUD_DATA_DIR: dataDir,
    QUORVEL_CLOUD_CERT_FILE: certificateFile,
    QUORVEL_CLOUD_KEY_FILE: keyFile,
  }
  // The clock stops at the first output, before the shutdown. Closing stdin lets the service end,
  // and waiting for `close` keeps two rounds from running at once on the same data folder. The
  // empty program takes the same path, so the cost of spawning and of starting Node drops out of
  // the difference.
  async function untilFirstLine(...args: string[]): Promise<number> {
    const start = performance.now()
    const child = spawn(process.execPath, args, { env })
    await once(child.stdout, 'data')
    const elapsed = performance.now() - start
    child.stdin.end()
    await once(child, 'close')
    return elapsed
  }
  const { ours, baseline } = await compare(
    9,
    () => untilFirstLine(resolve(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'cloud/index.js')),
    () => untilFirstLine('-p', '1'),
  )
  return {
    name: 'from spawn to listening, beyond an empty program',
    value: ours - baseline,
    unit: 'ms',
    // Reading the service's code takes 125, running it 95 (most of that makes the schemas of requests), and the store's
    // check and the ports 30. A machine that does something else meanwhile takes longer.
    atMost: 400,
    detail: `${Math.round(ours)} ms against ${Math.round(baseline)} ms`,
  }
}
