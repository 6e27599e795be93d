/** What a person opens an installed copy with. It brings its own Node.js, because another one can't load its native code. */
import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Where an installed copy lies below `outDir`.
 * @param {NodeJS.Platform} platform
 */
export function installFolder(platform) {
  return platform === 'darwin' ? 'Quorvel.app/Contents/Resources' : 'quorvel'
}

/**
 * Returns what a person opens. `nodePath` is the Node.js that travels with it.
 * @param {{ platform: NodeJS.Platform, installDir: string, nodePath: string, iconPath: string, version: string }} options
 */
export function addStarter({ platform, installDir, nodePath, iconPath, version }) {
  if (platform === 'win32') return addForWindows(installDir, nodePath, iconPath, version)
  if (platform === 'darwin') return addForMac(installDir, nodePath, iconPath, version)
  return addForLinux(installDir, nodePath)
}

/**
 * The application itself adds its entry to the menu.
 * @param {string} installDir
 * @param {string} nodePath
 */
function addForLinux(installDir, nodePath) {
  const starter = join(installDir, 'quorvel')
  cpSync(nodePath, join(installDir, 'node'))
  writeShellScript(starter, 'here=$(dirname "$(readlink -f "$0")")')
  return starter
}

/**
 * `findFolder` sets `here` to the folder of the installed copy.
 * @param {string} path
 * @param {string} findFolder
 */
function writeShellScript(path, findFolder) {
  const lines = ['#!/bin/sh', findFolder, 'exec "$here/node" "$here/quorvel.mjs" "$@"']
  writeFileSync(path, `${lines.join('\n')}\n`, { mode: 0o755 })
}

/**
 * The application itself adds its entry to the Start menu.
 * @param {string} installDir
 * @param {string} nodePath
 * @param {string} iconPath
 * @param {string} version
 */
function addForWindows(installDir, nodePath, iconPath, version) {
  writeFileSync(join(installDir, 'Quorvel.exe'), withoutConsole(readFileSync(nodePath)))
  writeFileSync(join(installDir, 'versions', version, 'resources/icon.ico'), toWindowsIcon(readFileSync(iconPath)))
  const installer = join(installDir, 'Install.cmd')
  writeFileSync(installer, '@echo off\r\nstart "" "%~dp0Quorvel.exe" "%~dp0quorvel.mjs"\r\n')
  return installer
}

/**
 * Of a Windows program. Without this change each start opens a console window beside the application.
 * @param {Buffer} program
 */
function withoutConsole(program) {
  const HEADER_POSITION = 0x3c
  const SUBSYSTEM = 24 + 68
  const WINDOWS = 2
  const changed = Buffer.from(program)
  changed.writeUInt16LE(WINDOWS, program.readUInt32LE(HEADER_POSITION) + SUBSYSTEM)
  return changed
}

/**
 * An icon file may hold a PNG as it is, of 256 pixels at most.
 * @param {Buffer} png
 */
function toWindowsIcon(png) {
  const HEADER_BYTES = 22
  const header = Buffer.alloc(HEADER_BYTES)
  header.writeUInt16LE(1, 2) // An icon,
  header.writeUInt16LE(1, 4) // with one picture,
  header.writeUInt8(png.readUInt32BE(16) % 256, 6) // where 0 stands for 256 pixels.
  header.writeUInt8(png.readUInt32BE(20) % 256, 7)
  header.writeUInt16LE(1, 10)
  header.writeUInt16LE(32, 12)
  header.writeUInt32LE(png.length, 14)
  header.writeUInt32LE(HEADER_BYTES, 18)
  return Buffer.concat([header, png])
}

/**
 * Also this kind holds a PNG as it is, here of 256 pixels.
 * @param {Buffer} png
 */
function toMacIcon(png) {
  const HEADER_BYTES = 8
  /**
   * @param {string} name
   * @param {Buffer} content
   */
  const block = (name, content) => {
    const header = Buffer.alloc(HEADER_BYTES)
    header.write(name)
    header.writeUInt32BE(HEADER_BYTES + content.length, 4)
    return Buffer.concat([header, content])
  }
  return block('icns', block('ic08', png))
}

/**
 * @param {string} installDir
 * @param {string} nodePath
 * @param {string} iconPath
 * @param {string} version
 */
function addForMac(installDir, nodePath, iconPath, version) {
  const contents = join(installDir, '..')
  mkdirSync(join(contents, 'MacOS'), { recursive: true })
  cpSync(nodePath, join(installDir, 'node'))
  writeFileSync(join(installDir, 'icon.icns'), toMacIcon(readFileSync(iconPath)))
  writeShellScript(join(contents, 'MacOS/Quorvel'), 'here=$(dirname "$0")/../Resources')
  const facts = {
    CFBundleExecutable: 'Quorvel',
    CFBundleIconFile: 'icon.icns',
    CFBundleIdentifier: 'com.quorvel.desktop',
    CFBundleName: 'Quorvel',
    CFBundlePackageType: 'APPL',
    CFBundleShortVersionString: version,
    NSAudioCaptureUsageDescription: 'Quorvel records what the others say in a call.',
    NSMicrophoneUsageDescription: 'Quorvel records what you say in a meeting.',
  }
  const lines = Object.entries(facts).map(([key, value]) => `  <key>${key}</key><string>${value}</string>`)
  const plist = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<plist version="1.0">',
    '<dict>',
    ...lines,
    '</dict>',
    '</plist>',
  ]
  writeFileSync(join(contents, 'Info.plist'), `${plist.join('\n')}\n`)
  return join(contents, '..')
}
