import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { findProgram } from './scripts/find-program.mjs'
import { buildDir, commonViteOptions } from './scripts/project.mjs'
import { BROWSER } from './scripts/system-packages.mjs'
import { webAssembly } from './scripts/wasm/plugin.mjs'

const common = { ...commonViteOptions, cacheDir: join(buildDir, '.cache') }
const env = { QUORVEL_BUILD_DIR: buildDir }
const globalSetup = 'test/journeys/support/global-setup.ts'

const cores = availableParallelism()

/** On a small machine too, one test computes while another waits. */
const maxWorkers = Math.max(2, cores - 1)

/**
 * Each of these tests runs a whole browser, and many a whole desktop, so each gets two cores, less what it waits. The
 * limits are for a machine that does something else at the same time: a test that passes waits no longer for them.
 */
const withRealWindows = {
  env,
  testTimeout: 480_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 60_000, interval: 100 } },
  maxWorkers: Math.floor(cores / 2) + 1,
  sequence: { groupOrder: 2 },
}

/** Made anew for each project: Vitest takes the definitions out of the object that it gets. */
const unitTests = () => ({
  ...common,
  define: { ...common.define, __WORKERS_DIR__: JSON.stringify(join(buildDir, 'test-workers')) },
  test: {
    globalSetup: 'test/fixtures/build-workers.ts',
    env,
    testTimeout: 120_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 45_000 } },
    maxWorkers,
    sequence: { groupOrder: 0 },
  },
})

/**
 * Each file of page tests gets a page of its own, which loads the packages anew. Two thirds of those 20 MB would be
 * source maps, and of packages nobody reads them. Our own code keeps its maps.
 */
const leaveOutMapsOfPackages: Plugin = {
  name: 'leave-out-maps-of-packages',
  transform: {
    order: 'post',
    filter: { id: /[\\/](node_modules|\.cache)[\\/]/ },
    handler: (code) => ({ code, map: { mappings: '' } }),
  },
}

/** Nothing is edited during such a run, so the browser need not ask for each module again with each file. */
const keepModules: Plugin = {
  name: 'keep-modules',
  enforce: 'pre',
  configureServer({ config, middlewares }) {
    if (config.server.watch !== null) return
    middlewares.use((request, response, next) => {
      if (request.headers['sec-fetch-dest'] === 'script') {
        const setHeader = response.setHeader.bind(response)
        response.setHeader = (name, value) =>
          setHeader(name, name === 'Cache-Control' ? 'max-age=31536000, immutable' : value)
      }
      next()
    })
  },
}

export default defineConfig({
  test: {
    silent: 'passed-only',
    // On a busy machine the browser alone may take longer than the usual minute. Only here is this read, not in a project.
    browser: { connectTimeout: 240_000 },
    projects: [
      { ...unitTests(), test: { ...unitTests().test, name: 'node', include: ['{src/main,test/checks}/**/*.test.ts'] } },
      {
        ...unitTests(),
        test: {
          ...unitTests().test,
          name: 'services',
          include: ['{src/shared,src/bridge,src/node,cloud}/**/*.test.ts'],
          // They keep nothing in their modules, so the files of a worker can share what it has loaded.
          isolate: false,
        },
      },
      {
        ...common,
        plugins: [react(), tailwindcss(), webAssembly, leaveOutMapsOfPackages, keepModules],
        // Found all at once, so that the browser is not reloaded in the middle of a test for a late one.
        optimizeDeps: {
          entries: ['src/renderer/**/*.{ts,tsx}', '!**/*.as.ts', 'test/pages/*'],
          rolldownOptions: { output: { minify: { compress: true, mangle: false } } },
        },
        test: {
          name: 'pages',
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['test/pages/setup.ts'],
          // The first use of a lazily loaded module waits until the server has transformed it.
          testTimeout: 120_000,
          expect: { poll: { timeout: 45_000 } },
          maxWorkers,
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1280, height: 800 },
            instances: [{ browser: 'chromium' }],
            provider: playwright({
              launchOptions: {
                executablePath: findProgram(BROWSER.programs),
                // As in the application. Without it an audio context runs only after some earlier test has clicked.
                args: ['--autoplay-policy=no-user-gesture-required'],
              },
            }),
          },
        },
      },
      { ...common, test: { ...withRealWindows, name: 'shell', include: ['src/shell/**/*.test.ts'] } },
      {
        ...common,
        // For the cloud service that runs in the test's own process.
        define: { ...common.define, __WORKERS_DIR__: JSON.stringify(join(buildDir, 'workers')) },
        test: {
          ...withRealWindows,
          name: 'journeys',
          include: ['test/journeys/**/*.test.ts'],
          globalSetup,
          // What they test runs in other processes, so the files of a worker can share what it has loaded.
          isolate: false,
        },
      },
    ],
  },
})
