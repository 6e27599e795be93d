/** `npm run bench [-- subject …]`: measures the promises about speed, and fails when one is broken. */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildDir, projectDir } from './project.mjs'

/**
 * The bundler gets a process of its own: its memory would count as ours, and would slow every start of a program.
 * @param {string} code
 */
function build(code) {
  execFileSync(process.execPath, ['--input-type=module', '-e', code], { cwd: projectDir, stdio: 'inherit' })
}

process.env.NODE_ENV = 'production'
build(`import './scripts/build-for-tests.mjs'`)

const SUFFIX = '.bench.ts'
const asked = process.argv.slice(2)
const known = readdirSync(join(projectDir, 'test/bench'))
  .filter((file) => file.endsWith(SUFFIX))
  .map((file) => file.slice(0, -SUFFIX.length))
const unknown = asked.filter((subject) => !known.includes(subject))
if (unknown.length > 0) {
  console.error(`No bench is called ${unknown.join(', ')}. There are: ${known.join(', ')}.`)
  process.exit(2)
}

// The benches run from the build folder and cannot tell these by their own place.
process.env.QUORVEL_BUILD_DIR = buildDir
process.env.QUORVEL_PROJECT_DIR = projectDir

let hasMissed = false
for (const subject of asked.length > 0 ? asked : known) {
  build(`
    import { bundleProgram } from './scripts/bundles.mjs'
    await bundleProgram('test/bench/${subject}${SUFFIX}', 'bench/${subject}', ['playwright-core', '@ennuicastr/webrtcaec3.js'])`)
  const bench = await import(pathToFileURL(join(buildDir, 'bench', subject, 'index.js')).href)
  /** @type {import('../test/bench/figures').Figure[]} */
  const figures = await bench.default().catch((/** @type {unknown} */ error) => {
    console.error(`\n${subject} broke off:`, error)
    hasMissed = true
    return []
  })
  console.log(`\n${subject}`)
  for (const { name, value, unit, atMost = Infinity, atLeast = -Infinity, detail } of figures) {
    const isKept = value <= atMost && value >= atLeast
    const bound = Number.isFinite(atMost) ? `at most ${atMost}` : Number.isFinite(atLeast) ? `at least ${atLeast}` : ''
    const notes = [bound, detail].filter(Boolean).join('; ')
    const mark = bound ? (isKept ? '✓' : '✗') : '·'
    console.log(`  ${mark} ${name}: ${Number(value.toPrecision(3))} ${unit}${notes && `  (${notes})`}`)
    hasMissed ||= !isKept
  }
}
process.exit(hasMissed ? 1 : 0)
