/** The address of a WebAssembly module, or '' when it was not built. See scripts/wasm/plugin.mjs. */
declare module 'wasm-url:*' {
  const url: string
  export default url
}
