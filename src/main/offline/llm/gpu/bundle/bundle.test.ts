/*
 * Drives the bundle code end to end against a fixture host: fetching a manifest, downloading,
 * checking the digest, unpacking, installing, reading back and removing. Most install tests start
 * with `setUp`, which gives a host, an installer with a stubbed load test, and the paths where
 * files must appear or be gone. Faults pushed to the host shape its replies, and the ranges it
 * records show whether a download went on or began anew. The later tests call the pure parts
 * directly: offer rules, path checks, tar headers and the retry loop.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { BUNDLE_FILES, startCudaBundleHost, tarHeader } from '@test/fixtures/cuda-bundle'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import { parseTarHeader } from './extract'
import {
  cudaBundleRoot,
  readInstalledCudaBundle,
  removeCudaBundleVersion,
  staleCudaBundleVersions,
  withLockRetry,
} from './installed'
import { CudaBundleInstaller } from './installer'
import { decideCudaBundleOffer, fetchManifest, isSafeBundlePath } from './manifest'

/**
 * The fake shell comes first, since `cudaBundleRoot` asks the shell for the user data folder. By
 * default there is ample free space, so only a test that sets `freeBytes` meets the disk check,
 * and a back-off of 1 ms keeps retries short.
 */
async function setUp(hosted: Parameters<typeof startCudaBundleHost>[0] = {}, deps: { freeBytes?: number } = {}) {
  installFakeShell()
  const host = await startCudaBundleHost(hosted)
  const testLoad = vi.fn(async () => ({ ok: true, deviceNames: ['RTX'] }))
  const readFreeBytes = async () => deps.freeBytes ?? 1e12
  const installer = new CudaBundleInstaller({ testLoad, readFreeBytes, backoffMs: 1 })
  const phases: string[] = []
  // Progress comes many times within a phase; a phase is added only when it differs from the last
  // one, so the list shows the order of phases and not the number of events.
  installer.on('progress', ({ phase }) => phases.at(-1) === phase || phases.push(phase))
  const version = host.manifest.nodeLlamaCppVersion
  const root = cudaBundleRoot(version)
  // Must match the name that the installer derives: the last part of the archive's key with
  // `.part` added.
  const partPath = join(root, '.download', 'bundle.tar.br.part')
  return { ...host, installer, phases, testLoad, version, root, partPath }
}

test('installs every file, tests it, and leaves no download behind', async () => {
  const { installer, manifest, phases, testLoad, version, root } = await setUp()
  // The second call comes while the first runs, so both get the same promise. That is why `toBe`
  // can compare the result objects by identity.
  const [first, second] = await Promise.all([installer.install(manifest), installer.install(manifest)])

  expect(first).toBe(second)
  expect(first).toMatchObject({ ok: true, bundle: { archiveSha256: manifest.archive.sha256 } })
  expect(phases).toEqual(['checking', 'downloading', 'verifying', 'extracting', 'testing', 'installed'])
  for (const [path, content] of Object.entries(BUNDLE_FILES)) {
    expect(readFileSync(join(root, path)).equals(content)).toBe(true)
  }
  expect(existsSync(join(root, '.download'))).toBe(false)
  // Comparing the whole list of calls also proves that the two installs led to a single load test.
  expect(testLoad.mock.calls).toEqual([
    [{ packageEntry: join(root, 'win-x64-cuda/dist/index.js'), binsDir: join(root, 'win-x64-cuda/bins/win-x64-cuda') }],
  ])

  // One file less, and it counts as not installed.
  rmSync(join(root, 'win-x64-cuda/dist/index.js'))
  expect(readInstalledCudaBundle(version)).toBeNull()
  // `notes` is no version number and must be left out of the stale list, as must the version that
  // is kept.
  mkdirSync(cudaBundleRoot('3.0.0'))
  mkdirSync(cudaBundleRoot('notes'))
  expect(staleCudaBundleVersions(version)).toEqual(['3.0.0'])
  await removeCudaBundleVersion(version)
  expect(existsSync(root)).toBe(false)
})

test('a dropped download goes on, also where the host ignores ranges; a partial one of another archive does not', async () => {
  const { installer, manifest, archive, ranges, faults, partPath } = await setUp()
  mkdirSync(dirname(partPath), { recursive: true })
  // Looks like an earlier download that stopped after 3000 bytes. The digest beside it matches the
  // manifest, which is what lets the installer continue it.
  writeFileSync(partPath, archive.subarray(0, 3000))
  writeFileSync(`${partPath}.sha256`, manifest.archive.sha256)
  // Answers with status 200 and the full length although a range was asked for, then cuts the
  // connection after 2048 bytes. The download must cope with both.
  faults.push((reply, body) => {
    reply.writeHead(200, { 'Content-Length': body.length })
    reply.write(body.subarray(0, 2048), () => reply.destroy())
  })
  expect(await installer.install(manifest)).toMatchObject({ ok: true })
  // Offsets count from 0, so with 3000 bytes on disk the next one wanted is number 3000.
  expect(ranges[0]).toBe('bytes=3000-')

  // Emptied in place, because the host goes on recording into this same array. The folder has to
  // be made again below, as the finished install removed it.
  ranges.length = 0
  mkdirSync(dirname(partPath), { recursive: true })
  writeFileSync(partPath, archive.subarray(0, 3000))
  writeFileSync(`${partPath}.sha256`, 'f'.repeat(64))
  expect(await installer.install(manifest)).toMatchObject({ ok: true })
  // One request without a range: the digest of another archive made the installer drop the 3000
  // bytes.
  expect(ranges).toEqual([undefined])
})

test('nothing is installed from a damaged archive, one with a file too many, or onto a full disk', async () => {
  const damaged = await setUp()
  // Zeros of the right length pass any check of the size, so only the digest can tell. The partial
  // file must go too, or the next install would continue from wrong bytes.
  damaged.faults.push((reply, body) => reply.end(Buffer.alloc(body.length)))
  expect(await damaged.installer.install(damaged.manifest)).toMatchObject({ ok: false, code: 'sha256_mismatch' })
  expect(existsSync(damaged.partPath)).toBe(false)

  const extra = await setUp({ files: { ...BUNDLE_FILES, 'win-x64-cuda/extra.dll': Buffer.from('x') } })
  expect(await extra.installer.install(extra.manifest)).toMatchObject({ ok: false, code: 'extract_failed' })
  // Unpacking happens in a staging folder, so a refused archive leaves no trace at the final
  // place.
  expect(existsSync(join(extra.root, 'win-x64-cuda'))).toBe(false)
  expect(readInstalledCudaBundle(extra.version)).toBeNull()

  const full = await setUp({}, { freeBytes: 100 })
  expect(await full.installer.install(full.manifest)).toMatchObject({ ok: false, code: 'disk_space' })
  // No request was made: the space check comes before the download.
  expect(full.ranges).toEqual([])
  expect(full.installer.getProgress()).toMatchObject({ phase: 'failed', error: expect.stringContaining('free space') })
})

test.each([
  { end: 'cancel', isKept: false },
  { end: 'pause', isKept: true },
] as const)('a $end ends a download that hangs, and keeps what came: $isKept', async ({ end, isKept }) => {
  const { installer, manifest, faults, partPath } = await setUp()
  // Called once the first 100 bytes are written. The reply is never ended, so the download hangs
  // until the test stops it.
  const onHalf = vi.fn()
  faults.push((reply, body) => {
    reply.writeHead(200, { 'Content-Length': body.length })
    reply.write(body.subarray(0, 100), onHalf)
  })
  const install = installer.install(manifest)
  // Waits until the download is under way; otherwise the abort could come before there is a
  // partial file to keep or delete.
  await expect.poll(() => onHalf.mock.calls.length).toBe(1)
  installer[end]()
  expect(await install).toEqual({ ok: false, cancelled: true })
  // The last value is false because the run was cleared before its result arrived, so there is
  // nothing left to cancel.
  expect([installer.getProgress().phase, existsSync(partPath), installer.cancel()]).toEqual([
    'cancelled',
    isKept,
    false,
  ])
})

test('the manifest must be for this version; a host without one has not published it yet', async () => {
  const { baseUrl, version } = await setUp()
  expect(await fetchManifest(version, baseUrl)).toMatchObject({ kind: 'ok' })
  expect(await fetchManifest('9.9.9', baseUrl)).toEqual({ kind: 'not_published' })
  // This host does publish a manifest, but for 1.0.0. That must not pass for "not published".
  const other = await setUp({ manifest: (manifest) => ({ ...manifest, nodeLlamaCppVersion: '1.0.0' }) })
  expect(await fetchManifest(version, other.baseUrl)).toMatchObject({ kind: 'unreachable' })
})

/**
 * Meets every condition except a fetched manifest, so the empty change below ends in
 * `manifest_unreachable`. The other rows each break an earlier rule or change the fetch result.
 */
const offered = {
  platform: 'win32',
  arch: 'x64',
  isInstalled: false,
  version: '3.21.1',
  nvidia: 'detected',
  driverVersion: '581.2',
} as const

// The first row also claims an install, which shows that the platform is judged before that.
test.each([
  [{ platform: 'linux' as const, isInstalled: true }, 'platform'],
  [{ arch: 'arm64' }, 'platform'],
  [{ version: null }, 'version_unknown'],
  [{ nvidia: 'none' as const, driverVersion: null }, 'no_nvidia'],
  [{ driverVersion: null }, 'driver_unknown'],
  [{ driverVersion: '552.22' }, 'driver_too_old'],
  [{}, 'manifest_unreachable'],
  [{ published: { kind: 'not_published' as const } }, 'not_published'],
])('the offer with %o is refused: %s', (change, reason) => {
  // None of the rows brings a manifest, so the built-in minimum is reported.
  expect(decideCudaBundleOffer({ ...offered, ...change })).toMatchObject({ reason, minDriverVersion: '580' })
})

test('paths and headers of an archive', () => {
  const unsafe = ['../x', 'a/../b', '/abs', 'C:/x', 'a\\b', '']
  expect(unsafe.filter(isSafeBundlePath)).toEqual([])
  expect(isSafeBundlePath('win-x64-cuda/bins/win-x64-cuda/ggml-cuda.dll')).toBe(true)

  const header = tarHeader('a.dll', 9, '0')
  expect(parseTarHeader(header)).toEqual({ path: 'a.dll', size: 9, type: 'file' })
  expect(parseTarHeader(Buffer.alloc(512))).toBeNull()
  expect(() => parseTarHeader(header.subarray(1))).toThrow('short tar header')
  // Turns the "a" of the name into "b", which raises the sum of the bytes by one while the stored
  // checksum stays.
  header[0] = 0x62
  expect(() => parseTarHeader(header)).toThrow('checksum mismatch')
})

test('a locked file is tried again, and any other error is not', async () => {
  // Makes a step that throws `times` times and succeeds from then on.
  const failing = (code: string, times: number) => {
    let left = times
    return vi.fn(async () => {
      if (left-- > 0) throw Object.assign(new Error(code), { code })
    })
  }
  // Seven failures stay below the limit of eight, so the eighth call succeeds. With eight failures
  // the last error comes through.
  const locked = failing('EBUSY', 7)
  await withLockRetry(locked, 0)
  expect(locked).toHaveBeenCalledTimes(8)
  await expect(withLockRetry(failing('EBUSY', 8), 0)).rejects.toThrow('EBUSY')
  const missing = failing('EIO', 1)
  await expect(withLockRetry(missing, 0)).rejects.toThrow('EIO')
  expect(missing).toHaveBeenCalledTimes(1)
})
