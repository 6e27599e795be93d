/*
 * Tests the installation, the downloads and the text parsing around yt-dlp. The installation runs
 * against a local web server that plays the release host and records what it is asked. Most
 * download tests start yt-dlp itself on a local media site, then compare the events and the files
 * left in the temporary folder. The remaining tests feed fixed text, paths and ranges to single
 * functions.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setCloudLocation } from '@main/cloud/addresses'
import { getUserDataDir } from '@main/shell'
import { describeFailure, parseProgressLine, parseTitleFromDestination } from '@node/processes/yt-dlp'
import { YTDLP_VERSION } from '@shared/models/engine-files'
import { DAY } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { installYtdlp } from '@test/fixtures/installed-ytdlp'
import { startMediaSite } from '@test/fixtures/media-site'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { checkDownloadRange, removeDownload, resolveDownloadPath } from './download-files'
import { LinkDownloader } from './downloader'
import { getBinaryPath, YtdlpManager } from './manager'
import { pickTarget } from './releases'
import { startYtdlp } from './start'

// Vitest takes a function returned from this hook as a cleanup, so `void` drops the result.
beforeEach(() => void installFakeShell())

describe('the program', () => {
  // A function, so that the path is worked out while a test runs and not while the suite is being
  // collected.
  const metaPath = () => join(dirname(getBinaryPath()), 'yt-dlp-meta.json')

  // The checksum list is made for the content `new`. Serving anything else therefore gives a
  // mismatch, and `isReachable: false` answers every request with 503.
  async function setUp({ served = 'new', isReachable = true, pinnedHashes = {} } = {}) {
    setCloudLocation((await startTestCloud()).service.addresses)
    const asked: string[] = []
    // The longer name comes first, so a lookup that matched only the beginning of a name would
    // take the wrong digest.
    const sums = `${'0'.repeat(64)}  yt-dlp_linux_aarch64\n${createHash('sha256').update('new').digest('hex')}  yt-dlp_linux\n`
    const address = await startWebServer(({ url = '' }, reply) => {
      asked.push(url)
      reply.writeHead(isReachable ? 200 : 503).end(url.endsWith('SUMS') ? sums : served)
    })
    return { manager: new YtdlpManager({ address, pinnedHashes }), asked }
  }

  // Writes a program with the content `old` and its record. `JSON.stringify` drops an undefined
  // version, which gives a record without that key.
  function installOld(installedVersion: string | undefined, daysAgo: number) {
    const lastUpdateCheck = new Date(Date.now() - daysAgo * DAY).toISOString()
    mkdirSync(dirname(getBinaryPath()), { recursive: true })
    writeFileSync(getBinaryPath(), 'old')
    writeFileSync(metaPath(), JSON.stringify({ installedAt: lastUpdateCheck, lastUpdateCheck, installedVersion }))
  }

  test('is installed once for two requests at a time', async () => {
    const { manager, asked } = await setUp()
    // Both calls are made before either can settle, so the second has to join the installation
    // that the first began.
    const paths = await Promise.all([manager.ensureInstalled(), manager.ensureInstalled()])
    expect(paths).toEqual([getBinaryPath(), getBinaryPath()])
    // Compares the complete list in order: the checksums are fetched before the program, and a
    // second round of requests would fail the test.
    expect(asked).toEqual([`/${YTDLP_VERSION}/SHA2-256SUMS`, `/${YTDLP_VERSION}/yt-dlp_linux`])
    expect(JSON.parse(readFileSync(metaPath(), 'utf8'))).toMatchObject({ installedVersion: YTDLP_VERSION })
  })

  // The first two rows differ only in age: 1 day is too recent for a check, 8 days is not. The
  // other rows were checked 1 day ago too, but hold a version other than the build's own, and that
  // alone brings a check. Of these, the newer `2099.01.01` stays, while the older and the unknown
  // one are replaced.
  test.each([
    { installed: YTDLP_VERSION, daysAgo: 1, program: 'old', wasChecked: false },
    { installed: YTDLP_VERSION, daysAgo: 8, program: 'old', wasChecked: true },
    { installed: '2099.01.01', daysAgo: 1, program: 'old', wasChecked: true },
    { installed: '2020.01.01', daysAgo: 1, program: 'new', wasChecked: true },
    { installed: undefined, daysAgo: 1, program: 'new', wasChecked: true },
  ])('$installed, checked $daysAgo days ago, leaves the $program one', async ({ installed, daysAgo, ...expected }) => {
    const { manager } = await setUp()
    installOld(installed, daysAgo)
    // A check is recognised by any change to the text of the record, whether or not the program
    // was replaced.
    const before = readFileSync(metaPath(), 'utf8')
    await manager.updateIfNeeded()
    const wasChecked = readFileSync(metaPath(), 'utf8') !== before
    expect({ program: readFileSync(getBinaryPath(), 'utf8'), wasChecked }).toEqual(expected)
  })

  // In the first case the program does not fit the served list. In the second the program and the
  // list agree, so only the pinned hash can cause the refusal.
  test.each([{ served: 'tampered' }, { pinnedHashes: { 'yt-dlp_linux': 'f'.repeat(64) } }])(
    'stays as it is when the digest differs: %o',
    async (release) => {
      const { manager } = await setUp(release)
      installOld('2020.01.01', 1)
      await expect(manager.updateIfNeeded()).rejects.toMatchObject({ code: 'sha256_mismatch' })
      expect(readFileSync(getBinaryPath(), 'utf8')).toBe('old')
      // The exact listing shows that the rejected file does not stay behind under another name.
      expect(readdirSync(dirname(getBinaryPath()))).toEqual(['yt-dlp', 'yt-dlp-meta.json'])
    },
  )

  // With nothing installed and the release out of reach, the result is the bare command name
  // instead of a path or an error.
  test("is the system's when the release can't be reached", async () => {
    const { manager } = await setUp({ isReachable: false })
    expect(await manager.ensureInstalled()).toBe('yt-dlp')
  }, 60_000)

  // As text, `.10` would sort before `.9`; the second pair fails unless the parts are compared as
  // numbers.
  test('a re-release is newer than its day, by its number', () => {
    expect(pickTarget(undefined, `${YTDLP_VERSION}.1`)).toBe(`${YTDLP_VERSION}.1`)
    expect(pickTarget('2099.01.01.10', '2099.01.01.9')).toBe('2099.01.01.10')
  })
})

describe('a download', { timeout: 120_000 }, () => {
  async function setUp() {
    // The bare name makes these tests run the yt-dlp found on the machine, without any
    // installation.
    const downloader = new LinkDownloader({ ensureInstalled: async () => 'yt-dlp' })
    // Successes and failures share one list, so a single comparison shows which event came, and
    // that it came once.
    const ends: string[] = []
    downloader.events.on('complete', () => ends.push('complete'))
    downloader.events.on('error', ({ message }) => ends.push(message))
    const leftovers = () => readdirSync(join(getUserDataDir(), 'temporary'))
    // The title holds `?`, `/` and `:`, which cannot all stand in a file name on every system.
    return { downloader, ends, leftovers, site: await startMediaSite('Why? AC/DC: live') }
  }

  test("gives the page's sound as an MP3 with its title, and leaves nothing once that is removed", async () => {
    const { downloader, ends, leftovers, site } = await setUp()
    const { filePath, title } = await downloader.downloadAudio(site.talk, { cookies: '# Netscape HTTP Cookie File\n' })
    expect(title).toContain('Why? AC/DC: live')
    // An ID3v2 tag opens the file with these three letters. In `latin1` each byte becomes one
    // character, so the binary rest does no harm.
    expect(readFileSync(filePath, 'latin1').slice(0, 3)).toBe('ID3')
    expect(ends).toEqual(['complete'])
    await removeDownload(filePath)
    expect(leftovers()).toEqual([])
  })

  test('of a page without media fails once, in the words of yt-dlp', async () => {
    const { downloader, ends, leftovers, site } = await setUp()
    await expect(downloader.downloadAudio(site.article)).rejects.toMatchObject({ code: 'YTDLP_FAILED' })
    expect(ends).toEqual([`Unsupported URL: ${site.article}`])
    expect(leftovers()).toEqual([])
  })

  test('of a live stream is refused, since it would go on for as long as that', async () => {
    const folder = temporaryFolder()
    // Describes a live stream as yt-dlp would after reading a page, so the test needs no real
    // stream.
    const formats = [{ format_id: '0', url: 'http://127.0.0.1:9/talk.mp3', ext: 'mp3', protocol: 'http' }]
    const info = { id: 'a', title: 'Now', extractor: 'generic', extractor_key: 'Generic', is_live: true, formats }
    writeFileSync(join(folder, 'info.json'), JSON.stringify(info))
    const program = join(folder, 'yt-dlp')
    // The script passes the downloader's own arguments on through `"$@"`, but has yt-dlp take the
    // page's data from the saved file.
    writeFileSync(program, `#!/bin/sh\nexec yt-dlp --load-info-json ${folder}/info.json "$@"`, { mode: 0o755 })
    const download = new LinkDownloader({ ensureInstalled: async () => program }).downloadAudio(
      'https://talks.example/',
    )
    await expect(download).rejects.toThrow('This link is a live stream')
  })

  test('of a page does not reach the local network', async () => {
    const { downloader, ends, leftovers, site } = await setUp()
    // The first test downloads the same address without `isForPage`, so that option alone causes
    // the refusal here.
    const download = downloader.downloadAudio(site.talk, { isForPage: true })
    await expect(download).rejects.toMatchObject({ code: 'PRIVATE_ADDRESS' })
    expect([ends, leftovers()]).toEqual([['This link leads into the local network'], []])
  })

  test('that is cancelled ends without an event or a file', async () => {
    const { downloader, ends, leftovers, site } = await setUp()
    // Cancelling from inside a progress event makes sure that the download is really under way.
    downloader.events.on('progress', ({ downloadId }) => downloader.cancelDownload(downloadId))
    await expect(downloader.downloadAudio(site.endless)).rejects.toMatchObject({ code: 'CANCELLED' })
    // A cancelled download rejects its promise, but sends neither `complete` nor `error`.
    expect([ends, leftovers()]).toEqual([[], []])
  })

  test('is work that no update may cut off', async () => {
    // Puts the program in place before the service starts, since its manager, unlike the stubs
    // above, looks for an installed one.
    installYtdlp(getUserDataDir())
    const { downloader, isWorking } = startYtdlp()
    const { endless } = await startMediaSite('Endless')
    expect(isWorking()).toBe(false)
    const download = downloader.downloadAudio(endless, { downloadId: 'dl-1' })
    // Nothing is awaited after the call, so the download has to be listed before its first pause.
    expect(isWorking()).toBe(true)
    downloader.cancelDownload('dl-1')
    await expect(download).rejects.toMatchObject({ code: 'CANCELLED' })
    // The download was started on the downloader itself and never finished, so nothing is kept for
    // a page either.
    expect(isWorking()).toBe(false)
  })

  // `--exec=ls` would be read by yt-dlp as an option rather than a link, and `example.com` lacks a
  // scheme.
  test.each(['file:///etc/passwd', 'ftp://host/a.mp3', '--exec=ls', 'example.com', ''])(
    'of "%s" starts no program',
    async (url) => {
      const ensureInstalled = vi.fn()
      await expect(new LinkDownloader({ ensureInstalled }).downloadAudio(url)).rejects.toMatchObject({
        code: 'BAD_INPUT',
      })
      // The link is checked before the program is even looked for.
      expect(ensureInstalled).not.toHaveBeenCalled()
    },
  )
})

test('output lines give progress and titles', () => {
  const progress = parseProgressLine('[download]  45.3% of 10.00MiB at 1.20MiB/s ETA 00:05')
  expect(progress).toEqual({ percentage: 45.3, speed: '1.20MiB/s', eta: '00:05' })
  // A line without speed and remaining time still counts as progress.
  expect(parseProgressLine('[download] 100%')).toEqual({ percentage: 100 })
  // The id and its hyphen are cut from the front and only the last extension from the end, so
  // `v1.2` survives. The full-width bar turns back into `|`.
  expect(parseTitleFromDestination('[download] Destination: dl-1-A｜B v1.2.webm', 'dl-1')).toBe('A|B v1.2')
  // Only the leading `link-` goes; the same letters inside the title stay.
  expect(parseTitleFromDestination('[download] Destination: link-A link-budget.webm', 'link')).toBe('A link-budget')
  // Here the full-width signs belong to the Japanese title and are kept as they are.
  expect(parseTitleFromDestination('[download] Destination: dl-1-会議：前｜後.m4a', 'dl-1')).toBe('会議：前｜後')
})

// The warning line is dropped, and the error is cut at the semicolon before the request to report
// it. Without any output, the exit code has to serve as the message.
test('a failure is told in the words of yt-dlp, without those for its developers', () => {
  const output =
    'WARNING: slow\nERROR: [x] None: HTTP Error 502; please report this issue on https://site.example , filling out'
  expect([describeFailure(output, 1), describeFailure('', 2)]).toEqual([
    '[x] None: HTTP Error 502',
    'yt-dlp exited with code 2',
  ])
})

test('a page reaches neither other files nor bad ranges', async () => {
  const folder = join(getUserDataDir(), 'temporary', '1-link-download-a')
  const other = join(getUserDataDir(), 'notes.txt')
  writeFileSync(other, '')
  // The third path begins inside a download folder, but its two steps up lead to `notes.txt`. The
  // folder itself is refused as well.
  for (const path of ['', folder, `${folder}/../../notes.txt`, other]) {
    expect(() => resolveDownloadPath(path)).toThrow('Access denied')
    await expect(removeDownload(path)).rejects.toThrow('Access denied')
  }
  // The refused removals must not have deleted the file.
  expect(existsSync(other)).toBe(true)
  // In turn: an empty range, a negative start, an end that is not whole, and a length of 2^40
  // bytes, which is over the limit.
  for (const [start, end] of [
    [5, 5],
    [-1, 4],
    [0, 1.5],
    [0, 2 ** 40],
  ] as const) {
    expect(() => checkDownloadRange(start, end)).toThrow('DOWNLOAD_RANGE_INVALID')
  }
})
