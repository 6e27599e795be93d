/** The application, and beside it the main process that takes orders from a test. */
await import('./build.mjs')
process.env.NODE_ENV = 'production'
const { bundleProgram } = await import('./bundles.mjs')
await bundleProgram('test/journeys/support/controlled-main.ts', 'controlled-main')

export {}
