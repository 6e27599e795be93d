/** Starts the current version of Quorvel. Updates never touch this file, so shortcuts to it keep working. */
import { readFileSync } from 'node:fs'

const version = readFileSync(new URL('current', import.meta.url), 'utf8').trim()
await import(new URL(`versions/${version}/main/index.js`, import.meta.url).href)
