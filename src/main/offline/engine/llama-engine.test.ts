/*
 * Runs `LlamaEngine` against a local web server on a simulated Windows computer, with shell
 * scripts as the program. `setUp` packs the given files into a ZIP and hands the engine assets
 * with its real size and hash, so downloads pass the same checks as real ones. The tests follow an
 * install from the request to the files in the engine folder, then change a setting, the record or
 * the platform to see when the installed build no longer counts.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setSetting } from '@main/database/settings'
import type { HardwareProfile } from '@shared/models/hardware'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { startWebServer } from '@test/fixtures/web-server'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { LlamaEngine } from './llama-engine'
import { getBinDir } from './paths'

const STARTS = '#!/bin/sh\necho version: 11146'
/**
 * Nested as in a release ZIP; the install puts the file directly into the build's folder.
 */
const PROGRAM = 'build/bin/llama-server.exe'

/** A Windows computer with a graphics card, whose download host has these files in its ZIP. */
async function setUp(files: Record<string, string> = { [PROGRAM]: STARTS }, digest?: string) {
  const shell = installFakeShell()
  shell.app.platform = 'win32'
  openTestDatabase()
  const zip = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))
  const requests: string[] = []
  // Every address gets the same ZIP, so only the recorded URL shows which variant was asked for.
  const host = await startWebServer(({ url = '' }, reply) => {
    requests.push(url)
    reply.end(zip)
  })
  const sha256 = digest ?? createHash('sha256').update(zip).digest('hex')
  const asset = (variant: string) => ({ address: `${host}/${variant}`, sizeBytes: zip.length, sha256 })
  const gpu = { gpu: { vendor: 'amd', name: 'Radeon' }, hasAccelerator: true, gpuDetection: 'detected' }
  const hardware = { detectHardware: async () => gpu as HardwareProfile }
  const engine = new LlamaEngine(hardware, 'x64', { cpu: asset('cpu'), vulkan: asset('vulkan') })
  return { shell, engine, requests }
}

test('two requests at once install the build for the graphics card once, without what it does not need', async () => {
  // The member with backslashes must be reduced to `ggml.dll`. The other program and the licence
  // match neither the server's name nor `.dll`, so two files remain.
  const { engine, requests } = await setUp({
    [PROGRAM]: STARTS,
    'build\\bin\\ggml.dll': '',
    'build/bin/llama-cli.exe': '',
    LICENSE: '',
  })
  expect(await engine.getLlamaServerPath()).toBeNull()
  const paths = await Promise.all([engine.ensureLlamaEngineInstalled(), engine.ensureLlamaEngineInstalled()])
  // One distinct path among three results: both calls share an install, and a later lookup finds
  // the same program.
  expect(new Set([...paths, await engine.getLlamaServerPath()]).size).toBe(1)
  expect(requests).toEqual(['/vulkan'])
  expect(readdirSync(join(paths[0] ?? '', '..')).sort()).toEqual(['ggml.dll', 'llama-server.exe'])

  // Somebody who takes whisper off the card gets another build, and the old one goes.
  setSetting('whisper_engine_variant', 'cpu')
  // The record says `vulkan` but the setting now asks for `cpu`. The card was `detected`, so the
  // exception for an undetermined card doesn't apply.
  expect(await engine.getLlamaServerPath()).toBeNull()
  await engine.ensureLlamaEngineInstalled()
  // The prefix also fits a ZIP left behind but not `llama-server-meta.json`, so a count of one
  // rules out both an old build and a leftover download.
  expect(readdirSync(getBinDir()).filter((name) => name.startsWith('llama-server-b'))).toHaveLength(1)

  // So does an application that wants a newer build.
  const metaPath = join(getBinDir(), 'llama-server-meta.json')
  // Replaces the first match only, which is the `build` field; `dir` still points to an existing
  // folder. The lookup therefore fails because of the build number and not for lack of a file.
  writeFileSync(metaPath, readFileSync(metaPath, 'utf8').replace('b11146', 'b11000'))
  expect(await engine.getLlamaServerPath()).toBeNull()
})

// `a/..b.dll` is reduced to `..b.dll`, which passes the filter for libraries and is then refused
// for its two dots.
test.each<[string, Record<string, string>, string?]>([
  ['unsafe zip member', { [PROGRAM]: STARTS, 'a/..b.dll': '' }],
  ['llama-server --version failed: exit code 3', { [PROGRAM]: '#!/bin/sh\nexit 3' }],
  ['sha256 mismatch', { [PROGRAM]: STARTS }, '0'.repeat(64)],
])('an install that fails with "%s" leaves nothing', async (reason, files, digest) => {
  const { engine } = await setUp(files, digest)
  await expect(engine.ensureLlamaEngineInstalled()).rejects.toThrow(reason)
  expect(await engine.getLlamaServerPath()).toBeNull()
  // The folder exists because it is created before the download. Being empty, it holds no ZIP, no
  // build and no record.
  expect(readdirSync(getBinDir())).toEqual([])
})

test('on macOS the program comes with the application, and on Linux there is none', async () => {
  const { shell, engine } = await setUp()
  // The engine asks the shell for the platform on each call, so the same instance now behaves as
  // on Linux.
  shell.app.platform = 'linux'
  expect([engine.isLlamaEngineSupported(), await engine.resolveLlamaVariant()]).toEqual([false, null])
  await expect(engine.ensureLlamaEngineInstalled()).rejects.toThrow('no llama-server build to install on linux-x64')

  shell.app.platform = 'darwin'
  const folder = join(shell.app.getFolder('resources'), 'engine', 'mac-arm64', 'llama')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'llama-server'), STARTS)
  // Hardware detection rejects here, so the test fails if the bundled program is not found before
  // the hardware is asked.
  const apple = new LlamaEngine({ detectHardware: () => Promise.reject(new Error('not asked')) }, 'arm64')
  expect(await apple.ensureLlamaEngineInstalled()).toBe(join(folder, 'llama-server'))
  expect([apple.isLlamaEngineSupported(), await apple.resolveLlamaVariant()]).toEqual([true, 'metal'])
})
