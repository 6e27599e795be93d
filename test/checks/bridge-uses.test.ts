/*
 * Compares the operations of the bridge with what the sources of the pages and the installer
 * mention, and expects the rest to equal the list of uncalled ones, so a listed operation that
 * comes into use fails too.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { operationPaths, UNCALLED } from '@test/fixtures/bridge-contract'
import { expect, test } from 'vitest'
import { findBridgeUses } from './support/find-bridge-uses'

const SOURCES = fileURLToPath(new URL('../../src', import.meta.url))

test('the pages use every operation of the bridge but those that are listed as uncalled', () => {
  const pages = readdirSync(`${SOURCES}/renderer`, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test|\.d)\.tsx?$/.test(file))
    .map((file) => `renderer/${file}`)
  const files = ['bridge/install.ts', ...pages].map((file) => ({
    file,
    source: readFileSync(`${SOURCES}/${file}`, 'utf8'),
  }))
  const uses = new Set(
    files.flatMap(({ file, source }) => (/\bdesktop/.test(source) ? [...findBridgeUses(file, source)] : [])),
  )
  const isUsed = (path: string) => {
    // Splits at the last dot: offline.queue.add gives the space offline.queue and the name add.
    // Without a dot, the space is empty.
    const [, space = '', name] = /^(?:(.*)\.)?(.+)$/.exec(path) ?? []
    // Whoever is given a whole namespace names what it calls.
    return uses.has(path) || (uses.has(space) && files.some(({ source }) => new RegExp(`[.']${name}\\b`).test(source)))
  }
  expect(operationPaths.filter((path) => !isUsed(path))).toEqual(UNCALLED)
})
