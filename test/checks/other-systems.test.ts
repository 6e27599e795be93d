/** What runs only on Windows or macOS is tried here as far as it can be: nobody would notice before a person there does. */
import { execFile, execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { LlamaEngine, verifyServerBinary } from '@main/offline/engine/llama-engine'
import { stageMacEngine } from '@main/offline/engine/whisper-cli-mac-bundled'
import { WEBSITE_BUNDLE_ID } from '@main/updates/installed-bundle'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { engineDir } from '../../scripts/engine/recipe.mjs'
import { addMacEngines } from '../../scripts/packaging/mac-engines.mjs'
import { addStarter, installFolder } from '../../scripts/packaging/starter.mjs'
import { projectDir } from '../../scripts/project.mjs'

const resources = join(projectDir, 'resources')
const programs = readdirSync(resources).filter((name) => name.endsWith('.cs'))

test('there are programs to compile', () => expect(programs).not.toEqual([]))

// The PowerShell of Windows knows C# 5 and takes every warning for an error.
test.each(programs)('%s compiles on Windows', async (name) => {
  const output = join(temporaryFolder(), 'program.dll')
  const references = ['-r:System.Drawing', '-r:System.Windows.Forms']
  const switches = ['-langversion:5', '-warnaserror', '-target:library', `-out:${output}`, ...references]
  await promisify(execFile)('mcs', [...switches, join(resources, name)])
})

function addStarterFor(platform: NodeJS.Platform) {
  const folder = join(temporaryFolder(), "Ada's & Bo's")
  const installDir = join(folder, installFolder(platform))
  mkdirSync(installDir, { recursive: true })
  const nodePath = join(folder, 'node')
  writeFileSync(nodePath, '#!/bin/sh\nprintf "%s\\n" "$0" "$@"', { mode: 0o755 })
  const iconPath = join(resources, 'icon.png')
  const starter = addStarter({ platform, installDir, nodePath, iconPath, version: '1.2.3' })
  rmSync(nodePath)
  return { installDir, starter }
}

test.each([
  { platform: 'darwin', program: 'Contents/MacOS/Quorvel' },
  { platform: 'linux', program: '' },
] as const)('an installed copy for $platform starts with its own Node.js, and hands its arguments on', (system) => {
  const { installDir, starter } = addStarterFor(system.platform)
  const output = execFileSync(join(starter, system.program), ['quorvel://a b'], { encoding: 'utf8' })
  const [node = '', script = '', ...args] = output.trimEnd().split('\n')
  const ours = [join(installDir, 'node'), join(installDir, 'quorvel.mjs')]
  expect([resolve(node), resolve(script), ...args]).toEqual([...ours, 'quorvel://a b'])
})

test('a packaged Mac application has an icon and its own name', () => {
  const { installDir, starter } = addStarterFor('darwin')
  const icon = readFileSync(join(installDir, 'icon.icns'))
  expect([icon.toString('latin1', 0, 4), icon.readUInt32BE(4)]).toEqual(['icns', icon.length])
  // Under another name it would take itself for somebody else's copy, and refuse every update.
  const facts = readFileSync(join(starter, 'Contents/Info.plist'), 'utf8')
  expect(facts).toContain(`<key>CFBundleIdentifier</key><string>${WEBSITE_BUNDLE_ID}</string>`)
})

test('a packaged Mac application finds the speech engines that were built for it', async () => {
  const { app } = installFakeShell()
  Object.assign(app, { platform: 'darwin', isPackaged: true })
  /** A small project that cmake builds as it does the real ones. */
  const writeSources = (folder: string, ...programs: string[]) => {
    mkdirSync(folder)
    const targets = programs.map((name) => `add_executable(${name} main.c)`)
    const place = 'set(CMAKE_RUNTIME_OUTPUT_DIRECTORY bin)'
    const lines = ['cmake_minimum_required(VERSION 3.10)', 'project(engine C)', place, ...targets]
    writeFileSync(join(folder, 'CMakeLists.txt'), lines.join('\n'))
    writeFileSync(join(folder, 'main.c'), '#include <stdio.h>\nint main(void) { puts("usage: whisper"); }')
    writeFileSync(join(folder, 'LICENSE'), 'MIT')
    return folder
  }
  await addMacEngines(app.getFolder('resources'), async (scratch) => ({
    whisper: writeSources(join(scratch, 'whisper'), 'whisper-cli', 'whisper-server'),
    llama: writeSources(join(scratch, 'llama'), 'llama-server'),
    silero: join(engineDir, 'downloads/silero_vad.onnx'),
  }))

  const stagingDir = temporaryFolder()
  await stageMacEngine(stagingDir, { signal: new AbortController().signal, onProgress: () => {}, arch: 'arm64' })
  expect(readdirSync(stagingDir).sort()).toEqual(['ggml-silero-v6.2.0.bin', 'whisper-cli', 'whisper-server'])
  const automatic = new LlamaEngine({ detectHardware: () => Promise.reject(new Error('not asked')) }, 'arm64')
  expect(await verifyServerBinary((await automatic.getLlamaServerPath()) ?? '')).toContain('usage')
})
