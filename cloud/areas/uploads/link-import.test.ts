/*
 * Runs link imports against a real test cloud, with a shell script in the place of yt-dlp, so that
 * no test reaches the network. `setUp` writes the script and names it as the downloader,
 * `importLink` posts a link and collects the streamed events, and `leftovers` shows which work
 * folders still exist. The tests cover a finished import, two refused ones and one whose caller
 * leaves.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { LinkImportEnd, LinkImportEvent } from '@shared/cloud/link-import'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { Media } from '@shared/cloud/uploads'
import { startTestCloud } from '@test/fixtures/cloud'
import { storedFiles } from '@test/fixtures/cloud/stored-files'
import { expect, test } from 'vitest'

/** Reserved for documentation: it is not private, and the scripted yt-dlp never calls it. */
const PUBLIC_LINK = 'https://192.0.2.1/talk'
/**
 * The ten bytes come back in the first test as the stored file, and the talk's name is the file
 * name without `link-` and its ending.
 */
const FINDS_A_TALK = `
echo "[download] Destination: link-Why bridges hum.webm"
echo "[download]  50.0% of 1.00MiB at 1.00MiB/s ETA 00:01"
echo "[download] 100% of 1.00MiB"
printf 0123456789 > "link-Why bridges hum.mp3"`

async function setUp(script: string) {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const linkDownloader = join(cloud.dataDir, 'yt-dlp')
  writeFileSync(linkDownloader, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), JSON.stringify({ linkDownloader }))

  function request(url: string, signal?: AbortSignal) {
    const headers = { Authorization: `Bearer ${cloud.signIn(mara).access_token}`, 'Content-Type': 'application/json' }
    const init = { method: 'POST', headers, body: JSON.stringify({ url }), signal }
    return fetch(`${cloud.url}/api/v1/protected/import/url`, init)
  }
  async function importLink(url = PUBLIC_LINK): Promise<LinkImportEvent[]> {
    // `text()` waits until the stream has ended, so the last event is the outcome. Only the `data:
    // ` lines carry JSON.
    const lines = (await (await request(url)).text()).split('\n')
    return lines.filter((line) => line.startsWith('data: ')).map((line) => JSON.parse(line.slice('data: '.length)))
  }
  const leftovers = () => readdirSync(join(cloud.dataDir, 'work'))
  return { cloud, mara, request, importLink, leftovers }
}

test('a link becomes a recording that waits for its transcription', async () => {
  const { cloud, mara, importLink, leftovers } = await setUp(FINDS_A_TALK)
  const events = await importLink()
  // The script's 50% gives one 'downloading' and its 100% gives 'saving'.
  expect(events.map((event) => ('stage' in event ? event.stage : 'end'))).toEqual([
    ...['validating', 'downloading', 'saving', 'end'],
  ])
  const { mediaId } = events.at(-1) as Extract<LinkImportEnd, { mediaId: string }>
  const { body } = await cloud.call<Media>(mara, 'GET', `/media/${mediaId}`)
  expect(await (await fetch(body.downloadUrl ?? '')).text()).toBe('0123456789')
  const { sessions } = (await cloud.call<SessionsReply>(mara, 'GET', '/sessions')).body
  expect(sessions).toMatchObject([{ name: 'Why bridges hum', source_type: 'social_media', media_status: 'queued' }])
  expect(leftovers()).toEqual([])
})

test('a link that cannot be fetched, or leads into the local network, says so and leaves nothing', async () => {
  const { cloud, importLink, leftovers } = await setUp('echo "ERROR: Unsupported URL" >&2; exit 1')
  // The script would answer 'Unsupported URL' to both links, so the other message shows that the
  // second was refused for its address.
  const errors = [await importLink(), await importLink('http://127.0.0.1/')].map((events) => events.at(-1))
  expect(errors).toEqual([
    { complete: true, error: 'Unsupported URL' },
    { complete: true, error: 'This link leads into the local network' },
  ])
  expect([leftovers(), storedFiles(cloud)]).toEqual([[], []])
})

test('an import whose caller has gone stops', async () => {
  // With `exec` the sleep takes over the shell's process, so stopping that process leaves no child
  // behind.
  const { request, leftovers } = await setUp('echo "[download]  1.0%"; exec sleep 600')
  const caller = new AbortController()
  const reply = request(PUBLIC_LINK, caller.signal).then((reply) => reply.text())
  // The import must have its folder before the abort, or the test would not show that a running
  // one stops.
  await expect.poll(leftovers).toHaveLength(1)
  caller.abort()
  await expect(reply).rejects.toThrow()
  // The service cleans up on its own time after the connection breaks, hence the polling.
  await expect.poll(leftovers).toEqual([])
})
