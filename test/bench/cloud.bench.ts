import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { ensureLocalCertificate } from '@main/cloud/certificate'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, time } from './figures'

const RECORDINGS = 10_000

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    return [await measureList(folder), await measureStart(folder)]
  } finally {
    await removeFolder(folder)
  }
}

async function measureList(dataDir: string): Promise<Figure> {
  const cloud = await TestCloud.create(dataDir)
  const account = await cloud.createAccount()
  const seeding = await time(() => seedTranscripts(cloud, account, RECORDINGS))
  const headers = { Authorization: `Bearer ${cloud.signIn(account).access_token}` }
  const value = await time(async () => {
    for (let cursor: string | null = ''; cursor !== null; ) {
      const reply: Response = await fetch(`${cloud.url}/api/v1/protected/transcripts?cursor=${cursor}`, { headers })
      cursor = ((await reply.json()) as TranscriptsPage).nextCursor
    }
  })
  await cloud.stop()
  return { name: 'all pages of 10,000 recordings', value, unit: 'ms', detail: `seeded in ${Math.round(seeding)} ms` }
}

async function measureStart(dataDir: string): Promise<Figure> {
  const { certificateFile, keyFile } = ensureLocalCertificate(dataDir)
  const env = {
    QUORVEL_CLOUD_DATA_DIR: dataDir,
    QUORVEL_CLOUD_CERT_FILE: certificateFile,
    QUORVEL_CLOUD_KEY_FILE: keyFile,
  }
  async function untilFirstLine(...args: string[]): Promise<number> {
    const start = performance.now()
    const child = spawn(process.execPath, args, { env })
    await once(child.stdout, 'data')
    const elapsed = performance.now() - start
    child.stdin.end()
    await once(child, 'close')
    return elapsed
  }
  const { ours, baseline, ratio } = await compare(
    9,
    () => untilFirstLine(resolve(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'cloud/index.js')),
    () => untilFirstLine('-p', '1'),
  )
  const detail = `${Math.round(ours)} ms against ${Math.round(baseline)} ms`
  return { name: 'from spawn to listening, against an empty program', value: ratio, unit: '×', atMost: 3.5, detail }
}
