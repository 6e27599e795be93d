/**
 * The translations of the application's own texts: what is missing in a language, and what a translator wrote.
 *
 *   node scripts/translations.mjs                      how much of each language is translated
 *   node scripts/translations.mjs --missing de FOLDER  writes the texts that `de` lacks, in parts: FOLDER/01.txt …
 *   node scripts/translations.mjs --take de FOLDER     reads the translations: FOLDER/01.de.txt …
 *   node scripts/translations.mjs --drop               drops translations whose English text has changed
 *   node scripts/translations.mjs --keep               keeps them: the new English text means the same
 *   node scripts/translations.mjs --check              fails when there are such translations
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from 'vite'
import { commonViteOptions, projectDir } from './project.mjs'

const rendererDir = join(projectDir, 'src/renderer')
const cataloguesDir = join(rendererDir, 'generated/app-language')
const cloudDir = join(projectDir, 'cloud')
/** The cloud service has the texts of its pages, e-mails, templates and help articles. */
const serviceCataloguesDir = join(cloudDir, 'generated/language')
const SERVICE_ID = /^(service|mail|template|article)\./
/** The English texts that the catalogues were translated from, by id. */
const sourcesFile = join(rendererDir, 'generated/translated-texts.json')
const NOTE = 'Written by scripts/translations.mjs. Do not edit by hand.'
/** Seen by developers only. */
const UNTRANSLATED_NAMESPACE = 'kitPage'
const PART_LENGTH = 12_000
/** Signs that some languages set apart, as in "50 %" and "« so »", stay on the line of their word. */
const SPACE_WITHOUT_BREAK = / (?=[:;!?%…»])|(?<=«) /g
/** Danish quotes point the other way: »so«. */
const DANISH_SPACE_WITHOUT_BREAK = / (?=[:;!?%…])/g

/**
 * @typedef {import('../src/shared/messages/parse').MessageNode} MessageNode
 * @typedef {Record<string, string>} Texts
 * @typedef {{ text: string, file: string }} Source
 */

const { sources, parseMessage, intlLocaleFor, languages } = await loadSources()
const translatedFrom = readTexts(sourcesFile)
const catalogues = new Map(
  languages.map((language) => [
    language,
    {
      ...readTexts(join(cataloguesDir, `${language}.json`)),
      ...readTexts(join(serviceCataloguesDir, `${language}.json`)),
    },
  ]),
)

const [command, language = '', folder = ''] = process.argv.slice(2)
if (command === '--check') check()
else if (command === '--drop' || command === '--keep') renew(command === '--keep')
else if (command === '--missing' && catalogues.has(language) && folder) writeParts()
else if (command === '--take' && catalogues.has(language) && folder) takeParts()
else showProgress()

/** Runs every `defineWords`, because areas reuse each other's words. */
async function loadSources() {
  const entry = 'all-words'
  const files = [rendererDir, cloudDir]
    .flatMap((dir) => readdirSync(dir, { recursive: true, encoding: 'utf8' }).map((file) => join(dir, file)))
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .map((file) => ({ file, code: readFileSync(file, 'utf8') }))
  const areas = files.flatMap(({ file, code }) =>
    [...code.matchAll(/export const (\w+) = defineWords\(/g)].map(([, name]) => ({ name, file, code })),
  )
  const modules = [
    `export { parseMessage } from '@shared/messages/parse'`,
    `export { intlLocaleFor, UI_LANGUAGES } from '@renderer/lib/i18n/languages'`,
    ...areas.map(({ name, file }, index) => `export { ${name} as area${index} } from ${JSON.stringify(file)}`),
  ]
  const result = await build({
    ...commonViteOptions,
    configFile: false,
    root: projectDir,
    logLevel: 'error',
    plugins: [
      {
        name: entry,
        enforce: 'pre',
        resolveId: (id) => (id === entry ? id : null),
        load: (id) => (id === entry ? modules.join('\n') : null),
      },
    ],
    build: {
      ssr: true,
      write: false,
      // The hooks and requests beside the words are left out.
      rolldownOptions: { input: entry, treeshake: { moduleSideEffects: false } },
    },
  })
  const [{ code }] = /** @type {import('vite').Rolldown.RolldownOutput} */ (result).output
  const loaded = await import(`data:text/javascript;base64,${Buffer.from(code).toString('base64')}`)

  /** @type {Map<string, Source>} */
  const sources = new Map()
  for (const [index, { file, code }] of areas.entries()) {
    const { namespace, messages } = loaded[`area${index}`]
    if (namespace === UNTRANSLATED_NAMESPACE) continue
    for (const [key, text] of Object.entries(messages)) {
      const id = `${namespace}.${key}`
      const isWrittenHere = new RegExp(`\\b${key}:`).test(code)
      if (!sources.has(id) || isWrittenHere) sources.set(id, { text, file: relative(projectDir, file) })
    }
  }
  return {
    sources,
    parseMessage: /** @type {(message: string) => MessageNode[]} */ (loaded.parseMessage),
    intlLocaleFor: /** @type {(language: string) => string} */ (loaded.intlLocaleFor),
    languages: /** @type {string[]} */ (loaded.UI_LANGUAGES.slice(1)),
  }
}

/** @param {string} file */
function readTexts(file) {
  try {
    const { _generated, ...texts } = JSON.parse(readFileSync(file, 'utf8'))
    return /** @type {Texts} */ (texts)
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code === 'ENOENT') return {}
    throw error
  }
}

/** @param {string} file @param {Texts} texts */
function writeTexts(file, texts) {
  const sorted = Object.fromEntries(Object.entries(texts).sort(([a], [b]) => (a < b ? -1 : 1)))
  writeFileSync(file, `${JSON.stringify({ _generated: NOTE, ...sorted }, null, 2)}\n`)
}

/** @param {string} language */
function writeCatalogue(language) {
  const texts = Object.entries(catalogues.get(language) ?? {})
  for (const dir of [cataloguesDir, serviceCataloguesDir]) {
    const own = texts.filter(([id]) => SERVICE_ID.test(id) === (dir === serviceCataloguesDir))
    const file = join(dir, `${language}.json`)
    mkdirSync(dir, { recursive: true })
    if (existsSync(file) || own.length > 0) writeTexts(file, Object.fromEntries(own))
  }

  const ids = new Set([...catalogues.values()].flatMap((catalogue) => Object.keys(catalogue)))
  writeTexts(sourcesFile, Object.fromEntries(Object.entries(translatedFrom).filter(([id]) => ids.has(id))))
}

/** @param {string} id */
function isOutdated(id) {
  return translatedFrom[id] !== sources.get(id)?.text
}

function findOutdated() {
  return new Set([...catalogues.values()].flatMap((texts) => Object.keys(texts).filter(isOutdated)))
}

function check() {
  const outdated = findOutdated()
  if (outdated.size === 0) return
  console.error(
    `English texts have changed since they were translated (${[...outdated].slice(0, 5).join(', ')}). ` +
      '`npm run format` drops the old translations; if the meaning is the same, keep them with ' +
      '`node scripts/translations.mjs --keep`.',
  )
  process.exitCode = 1
}

/** @param {boolean} keepsMeaning */
function renew(keepsMeaning) {
  const outdated = findOutdated()
  for (const id of outdated) {
    const text = sources.get(id)?.text
    const dropped = []
    for (const [language, texts] of catalogues) {
      const translation = texts[id]
      if (translation === undefined || (keepsMeaning && text && !findFault(text, translation, language))) continue
      delete texts[id]
      dropped.push(language)
    }
    translatedFrom[id] = text ?? ''
    if (dropped.length > 0) console.log(`${id}: dropped the translation in ${dropped.join(', ')}`)
  }
  if (outdated.size > 0) for (const language of languages) writeCatalogue(language)
}

function showProgress() {
  for (const [language, texts] of catalogues) {
    const missing = [...sources.keys()].filter((id) => texts[id] === undefined || isOutdated(id)).length
    console.log(`${language}: ${sources.size - missing} of ${sources.size} texts translated`)
  }
}

/**
 * A part has a line `NUMBER ID = ENGLISH` for each text, below a line with the file that shows it. Texts that are
 * the same in English and in every other language share a line, with an id each.
 */
function writeParts() {
  const texts = catalogues.get(language) ?? {}
  const lacking = [...sources].filter(([id]) => texts[id] === undefined || isOutdated(id))
  lacking.sort(([, a], [, b]) => (a.file < b.file ? -1 : a.file > b.file ? 1 : 0))
  /** @type {Map<string, { ids: string[], source: Source }>} */
  const missing = new Map()
  for (const [id, source] of lacking) {
    const everywhere = JSON.stringify([source.text, ...[...catalogues.values()].map((catalogue) => catalogue[id])])
    const same = missing.get(everywhere)
    if (same) same.ids.push(id)
    else missing.set(everywhere, { ids: [id], source })
  }
  /** @type {string[][]} */
  const parts = []
  let length = PART_LENGTH
  let file = ''
  for (const [index, { ids, source }] of [...missing.values()].entries()) {
    const startsFile = source.file !== file
    if (length >= PART_LENGTH * (startsFile ? 0.9 : 1)) {
      parts.push([])
      length = 0
      file = ''
    }
    const part = parts.at(-1) ?? []
    if (source.file !== file) part.push('', `# ${source.file}`)
    part.push(`${index + 1} ${ids.join(' ')} = ${source.text}`)
    file = source.file
    length += source.text.length
  }
  mkdirSync(folder, { recursive: true })
  // New parts have new numbers, which the translations of earlier ones would be taken for.
  if (readdirSync(folder).length > 0) throw new Error(`${folder} is not empty. Name a new folder.`)
  for (const [index, lines] of parts.entries())
    writeFileSync(join(folder, `${String(index + 1).padStart(2, '0')}.txt`), `${lines.join('\n').trim()}\n`)
  console.log(`${missing.size} texts, in ${parts.length} files. Translate 01.txt into 01.${language}.txt, and so on.`)
}

/** A translation is a line `NUMBER TEXT`, or `ID TEXT` to correct one that was taken before. */
function takeParts() {
  const texts = catalogues.get(language) ?? {}
  const files = readdirSync(folder).sort()
  /** @type {Map<string, { ids: string[], english: string }>} */
  const asked = new Map([...sources].map(([id, { text }]) => [id, { ids: [id], english: text }]))
  for (const line of readLines(files.filter((file) => /^\d+\.txt$/.test(file)))) {
    const [, number, ids, english = ''] = line.text.match(/^(\d+) (.*?) = (.*)$/) ?? []
    if (number && ids) asked.set(number, { ids: ids.split(' '), english })
  }

  const refused = []
  const hints = []
  const taken = new Set()
  for (const { place, text: line } of readLines(files.filter((file) => file.endsWith(`.${language}.txt`)))) {
    const [, name = '', written = ''] = line.match(/^(\S+)\s+(.*)$/) ?? []
    const text = written.replace(language === 'da' ? DANISH_SPACE_WITHOUT_BREAK : SPACE_WITHOUT_BREAK, '\u00a0')
    const { ids, english } = asked.get(name) ?? { ids: [name], english: '' }
    for (const id of ids) {
      const source = sources.get(id)
      const fault = !source
        ? 'no text has this number or id'
        : source.text !== english
          ? 'the English text has changed since'
          : taken.has(id)
            ? 'translated twice'
            : findFault(english, text, language)
      if (fault) {
        refused.push(`${place}: ${id} ${fault}\n    ${line}`)
        continue
      }
      taken.add(id)
      texts[id] = text
      translatedFrom[id] = english
      if (text === english && (text.replace(/\{.*\}/g, '').match(/\p{L}+/gu) ?? []).length > 2)
        hints.push(`${id} = ${text}`)
    }
  }
  catalogues.set(language, texts)
  writeCatalogue(language)

  if (hints.length > 0) console.log(`The same as in English, which may be right:\n  ${hints.join('\n  ')}\n`)
  if (refused.length > 0) console.log(`Refused:\n  ${refused.join('\n  ')}\n`)
  const missing = [...sources.keys()].filter((id) => texts[id] === undefined)
  console.log(`${taken.size} taken, ${refused.length} refused. ${missing.length} texts are not translated yet.`)
  if (refused.length > 0) process.exitCode = 1
}

/** @param {string[]} files */
function readLines(files) {
  return files.flatMap((file) =>
    readFileSync(join(folder, file), 'utf8')
      .split(/\r?\n/)
      .map((text, index) => ({ place: `${file}:${index + 1}`, text: text.trim() }))
      .filter(({ text }) => text && !text.startsWith('#')),
  )
}

/** @param {string} english @param {string} text @param {string} language */
function findFault(english, text, language) {
  if (!text) return 'is empty'
  let nodes
  try {
    nodes = parseMessage(text)
  } catch (error) {
    return /** @type {Error} */ (error).message
  }
  const expected = listArguments(parseMessage(english))
  const found = listArguments(nodes)
  const missing = [...expected.keys()].filter((name) => !found.has(name))
  if (missing.length > 0) return `lacks {${missing.join('}, {')}}`
  for (const [name, node] of found) {
    const original = expected.get(name)
    if (!original) return `has {${name}}, which the English text lacks`
    // A plain value may be a text, such as "1,234", which has no plural.
    if (node.kind === 'plural' && original.kind === 'argument' && original.format === 'none')
      return `needs a plain {${name}}, as in English`
    if ((node.kind === 'select') !== (original.kind === 'select')) return `treats {${name}} otherwise than in English`
    if (node.kind === 'select' && original.kind === 'select') {
      const cases = [...original.cases.keys()]
      if (cases.length !== node.cases.size || !cases.every((selector) => node.cases.has(selector)))
        return `needs the cases ${cases.join(', ')} for {${name}}`
    }
    if (node.kind === 'plural') {
      const countsApart = original.kind === 'plural' && original.cases.has('one')
      const fault = findPluralFault(node.cases, intlLocaleFor(language), countsApart)
      if (fault) return `${fault} for {${name}}`
    }
  }
  return null
}

/** @param {Map<string, unknown>} cases @param {string} locale @param {boolean} needsAll */
function findPluralFault(cases, locale, needsAll) {
  const rules = new Intl.PluralRules(locale)
  const known = rules.resolvedOptions().pluralCategories
  const unknown = [...cases.keys()].find((selector) => !/^=\d+$/.test(selector) && !known.some((it) => it === selector))
  if (unknown) return `this language has no plural case "${unknown}"`
  for (let count = 0; needsAll && count <= 200; count++)
    if (!cases.has(`=${count}`) && !cases.has(rules.select(count)))
      return `needs a plural case "${rules.select(count)}"`
  return null
}

/**
 * @param {MessageNode[]} nodes
 * @returns {Map<string, Exclude<MessageNode, { kind: 'text' | 'pound' }>>} By name. Of several, the one with cases.
 */
function listArguments(nodes) {
  const found = new Map()
  for (const node of nodes) {
    if (node.kind === 'text' || node.kind === 'pound') continue
    if (!found.has(node.name) || node.kind !== 'argument') found.set(node.name, node)
    if (node.kind === 'argument') continue
    for (const body of node.cases.values())
      for (const [name, inner] of listArguments(body)) if (!found.has(name)) found.set(name, inner)
  }
  return found
}
