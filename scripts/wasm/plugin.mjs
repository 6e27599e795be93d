import { existsSync } from 'node:fs'
import { aec3File, ensureNlmsBuilt, mdfFile } from './modules.mjs'

const NOT_BUILT = '\0wasm-not-built'
const AEC3_SCRIPT = /webrtcaec3-[\d.]+\.js/

/** @type {Record<string, () => string>} */
const MODULES = { nlms: ensureNlmsBuilt, mdf: () => mdfFile, aec3: () => aec3File }

/**
 * The package's script holds a second copy of its module, in an assignment that strict mode refuses, and loads files
 * by means that a page lacks. We hand it the compiled module, so none of that is needed.
 * @type {import('vite').Rolldown.Plugin}
 */
const trimAec3Script = {
  name: 'trim-aec3-script',
  transform: {
    filter: { id: AEC3_SCRIPT },
    handler: (code) =>
      code
        .replace(/^WebRtcAec3Wasm=.*$/m, '')
        .replace(/require\("(fs|path)"\)/g, 'undefined')
        .replace(/\beval\(/g, '(0,eval)('),
  },
}

/**
 * `import url from 'wasm-url:nlms'` gives a module's address, or '' for one that was not built.
 * @type {import('vite').Plugin}
 */
export const webAssembly = {
  name: 'web-assembly',
  config: () => ({
    worker: { plugins: () => [trimAec3Script] },
    optimizeDeps: { include: ['@ennuicastr/webrtcaec3.js'], rolldownOptions: { plugins: [trimAec3Script] } },
  }),
  resolveId: {
    filter: { id: /^wasm-url:/ },
    handler(id) {
      const file = MODULES[id.slice('wasm-url:'.length)]?.()
      if (!file) return null
      return existsSync(file) ? `${file.replaceAll('\\', '/')}?url` : NOT_BUILT
    },
  },
  load: { filter: { id: new RegExp(`^${NOT_BUILT}$`) }, handler: () => "export default ''" },
}
