/** The bundles that the application is made of. */
import { mkdirSync, readdirSync } from 'node:fs'
import { basename, dirname, join, relative, resolve } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { buildDir, commonViteOptions, projectDir } from './project.mjs'
import { webAssembly } from './wasm/plugin.mjs'

/** Loaded from `node_modules` at run time: they hold native code, or read files of their own. */
const LOADED_PACKAGES = ['better-sqlite3', 'koffi', 'x11', '@jellybrick/dbus-next', 'msgpackr', 'sherpa-onnx-node']

/** What a packaged copy has in `node_modules`. The last one's modules are bundled, but look for their files there. */
export const EXTERNAL_PACKAGES = [...LOADED_PACKAGES, 'node-llama-cpp']

/** @type {import('vite').InlineConfig} */
const base = { ...commonViteOptions, configFile: false, root: projectDir, logLevel: 'warn', mode: 'production' }

/**
 * Loading zod takes some 20 ms, which the main process spends while the browser starts, not before.
 * @type {import('vite').Plugin}
 */
const loadSchemasLate = {
  name: 'load-schemas-late',
  buildEnd() {
    const entry = join(projectDir, 'src/main/index.ts').replaceAll('\\', '/')
    const loadedFirst = new Set([entry])
    for (const id of loadedFirst) {
      for (const imported of this.getModuleInfo(id)?.importedIds ?? []) {
        if (imported.includes('/node_modules/zod/'))
          this.warn(`${id} loads zod before the browser starts. Reach it only through app/features.ts.`)
        else loadedFirst.add(imported)
      }
    }
  },
}

/**
 * By itself node-llama-cpp takes two seconds of a core before it reads a model: it consists of hundreds of modules, and
 * first tries its native code in another process. Our worker is such a process already, so only the code for graphics
 * cards is still tried, whose failure makes way for the next back end.
 * @type {import('vite').Plugin}
 */
const loadLlamaFast = {
  name: 'load-llama-fast',
  enforce: 'pre',
  resolveId: {
    // The native code, and a downloader that nothing uses.
    filter: { id: /^(@node-llama-cpp\/|ipull$)/ },
    handler: (id) => ({ id, external: true, moduleSideEffects: false }),
  },
  transform: {
    filter: { id: /\/node-llama-cpp\/dist\// },
    handler(code, id) {
      const ownUrl = `new URL('${id.split('/node-llama-cpp/dist/')[1]}', import.meta.resolve('node-llama-cpp')).href`
      return {
        code: code
          .replaceAll('import.meta.url', ownUrl)
          .replaceAll('await testBindingBinary(', '!buildOptions.gpu || await testBindingBinary('),
        map: null,
        moduleSideEffects: false,
      }
    },
  },
}

/**
 * A program for Node.js, as `<folder>/index.js`.
 * @param {string} entry
 * @param {string} folder
 * @param {string[]} [external]
 */
export function bundleProgram(entry, folder, external = []) {
  return bundleForNode({ index: join(projectDir, entry) }, folder, external)
}

/**
 * Every `NAME.worker.ts` below `sourceFolders`, as `<folder>/NAME.worker.js`.
 * @param {string[]} sourceFolders
 * @param {string} folder
 */
export async function bundleWorkers(sourceFolders, folder) {
  const files = sourceFolders.flatMap((source) =>
    readdirSync(join(projectDir, source), { recursive: true, encoding: 'utf8' })
      .filter((file) => file.endsWith('.worker.ts'))
      .map((file) => join(projectDir, source, file)),
  )
  const input = Object.fromEntries(files.map((file) => [basename(file, '.ts'), file]))
  if (Object.keys(input).length < files.length) throw new Error(`Two workers have the same name:\n${files.join('\n')}`)
  mkdirSync(join(buildDir, folder), { recursive: true })
  if (files.length > 0) await bundleForNode(input, folder)
}

/**
 * @param {Record<string, string>} input
 * @param {string} folder
 * @param {string[]} [external]
 */
function bundleForNode(input, folder, external = []) {
  return build({
    ...base,
    plugins: [loadSchemasLate, loadLlamaFast],
    ssr: { noExternal: true, external: [...LOADED_PACKAGES, ...external] },
    build: {
      ssr: true,
      target: 'node20',
      outDir: join(buildDir, folder),
      emptyOutDir: true,
      sourcemap: true,
      rolldownOptions: {
        input,
        output: {
          chunkFileNames: '[name]-[hash].js',
          // Less to parse at each start. Names stay, for stack traces.
          minify: { compress: true, mangle: false },
          comments: false,
          // The log needs only names and positions, and the names must not depend on where the build folder is.
          sourcemapExcludeSources: true,
          sourcemapPathTransform: (source, mapPath) => relative(projectDir, resolve(dirname(mapPath), source)),
        },
      },
    },
  })
}

/**
 * Arguments are validated in the main process. In a page zod would only slow the start.
 * @type {import('vite').Plugin}
 */
const forbidSchemas = {
  name: 'forbid-schemas',
  enforce: 'pre',
  resolveId: {
    filter: { id: /^zod(\/|$)/ },
    handler(_id, importer) {
      this.error(`Pages load no schemas, but this one is reached: ${importer}. Import it with \`import type\`.`)
    },
  },
}

/**
 * A classic script that runs before any page code.
 * @param {string} entry
 * @param {string} name
 */
export function bundlePreload(entry, name) {
  return build({
    ...base,
    plugins: [forbidSchemas],
    build: {
      target: 'esnext',
      outDir: join(buildDir, 'preload'),
      emptyOutDir: false,
      rolldownOptions: { input: join(projectDir, entry), output: { format: 'iife', entryFileNames: `${name}.js` } },
    },
  })
}

/**
 * The entry puts on the person's look, so no frame may be drawn before it has run. Vite writes the script's tag
 * anew and would drop the attribute from index.html.
 * @type {import('vite').Plugin}
 */
const paintAfterEntry = {
  name: 'paint-after-entry',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace('<script type="module"', '$& blocking="render"'),
  },
}

/**
 * @param {string} id
 * @returns {import('vite').Plugin}
 */
function addEntry(id) {
  return {
    name: 'add-entry',
    buildStart() {
      this.emitFile({ type: 'chunk', id, fileName: `${basename(id, '.ts')}.js`, preserveSignature: 'allow-extension' })
    },
  }
}

/**
 * What a page needs at once, and what several lazily loaded parts share. Left to itself the bundler makes hundreds of
 * tiny files of the latter, and to ask for them takes a fifth of the work of a start.
 * @type {import('vite').Rolldown.CodeSplittingOptions}
 */
const codeSplitting = {
  groups: [
    { name: 'start', tags: ['$initial'] },
    { name: 'shared', minShareCount: 2 },
  ],
}

/**
 * @param {string} [folder]
 * @param {string} [extraEntry] A module that the page does not load. It becomes `<folder>/NAME.js`.
 */
export function bundlePages(folder = 'pages', extraEntry) {
  return build({
    ...base,
    root: join(projectDir, 'src/renderer'),
    base: '/pages/',
    plugins: [
      react(),
      tailwindcss(),
      webAssembly,
      paintAfterEntry,
      forbidSchemas,
      extraEntry ? addEntry(extraEntry) : null,
    ],
    define: { ...base.define, 'process.env.NODE_ENV': '"production"' },
    build: {
      target: 'esnext',
      outDir: join(buildDir, folder),
      emptyOutDir: true,
      assetsInlineLimit: 0,
      modulePreload: { polyfill: false },
      chunkSizeWarningLimit: 1500,
      reportCompressedSize: false,
      rolldownOptions: {
        output: { codeSplitting },
        // It also warns where every static import is in a part that is loaded late, too.
        checks: { ineffectiveDynamicImport: false },
      },
    },
  })
}
