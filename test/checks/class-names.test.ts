/*
 * Loads the pages' own style sheet into Tailwind and asks it about each class name found in their
 * sources. A name passes if Tailwind makes CSS for it, a style sheet defines it or it is a mere
 * marker; a second test proves that the search notices wrong names.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { __unstable__loadDesignSystem as loadDesignSystem } from 'tailwindcss'
import { expect, test } from 'vitest'
import { findClassNames } from './support/find-class-names'

const PAGES = fileURLToPath(new URL('../../src/renderer', import.meta.url))
const TAILWIND = fileURLToPath(new URL('../../node_modules/tailwindcss/index.css', import.meta.url))
const FILES = readdirSync(PAGES, { recursive: true, encoding: 'utf8' })
const read = (file: string) => readFileSync(join(PAGES, file), 'utf8')

const designSystem = await loadDesignSystem(read('styles/index.css'), {
  base: join(PAGES, 'styles'),
  async loadStylesheet(id, base) {
    // The package name leads to its own file, and other imports are resolved against the sheet
    // that names them.
    const path = id === 'tailwindcss' ? TAILWIND : resolve(base, id)
    return { path, base: dirname(path), content: readFileSync(path, 'utf8') }
  },
})
const handWritten = new Set(
  FILES.filter((file) => file.endsWith('.css')).flatMap((file) => read(file).match(/(?<=\.)[a-z][\w-]+/g) ?? []),
)

function hasStyle(name: string): boolean {
  // Tailwind answers null for a class it does not know. Names such as group/row only mark an
  // element for others and have no CSS themselves.
  return (
    designSystem.candidatesToCss([name])[0] !== null || handWritten.has(name) || /^(group|peer)(\/[\w-]+)?$/.test(name)
  )
}

const unstyledIn = (file: string, source: string) =>
  findClassNames(file, source, hasStyle).filter((name) => !hasStyle(name))

// Tailwind drops a class that it does not know without a word.
test('every class that the pages use produces CSS', () => {
  const sources = FILES.filter(
    (file) => /\.tsx?$/.test(file) && !/\.(test|d)\./.test(file) && !file.startsWith('words'),
  )
  expect(sources.flatMap((file) => unstyledIn(file, read(file)).map((name) => `${file}: ${name}`))).toEqual([])
})

test('the check finds a wrong class wherever classes are written', () => {
  const source = `
    const TONE_CLASSES = { calm: 'bg-white' }
    const ROW = 'flex gap-2 rounded-lg'
    const view = <p role="note" className={cn('text-sm', kind === 'plain' ? 'p-2' : 'shadow-md', isOn && 'text-red-500')} />`
  // The classes flex, gap-2 and p-2 have styles and are absent, as are plain and note, which are
  // no classes.
  expect(unstyledIn('view.tsx', source)).toEqual(['bg-white', 'rounded-lg', 'text-sm', 'shadow-md', 'text-red-500'])
})
