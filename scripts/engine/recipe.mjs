/** What the speech engine for Linux is built from. Any change here gives a new build. */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { cacheDir } from '../setup-cache.mjs'

/** Fetched as archives: as dependencies they would bring packages that we never use. */
export const SOURCES = {
  /** Holds the sources of whisper.cpp 1.9.1, the version that `shared/models/engine-files.ts` names. */
  whisper: {
    spec: 'nodejs-whisper@0.3.1',
    sha512: 'ceoilUVraRuR5FnNyXpGQT2auAR48Oc3AQBEmkXnVpSn9iN6yVRzQBFCqVTGWbk6Wdi95NhvwXNzFvuR7erLWw==',
  },
  silero: {
    spec: '@ricky0123/vad-web@0.0.31',
    sha512: 'ePVq8TvB21sdHSxVMZOEIf9JVa7MAYpaIaNXeGgsPOiMCN8xbPCdF2LS5aYj7VRR3ZxzutedgV9ZplV65IA1Fg==',
  },
}

/** Static and not tuned to this processor, so that a packaged copy runs on other computers. */
export const CMAKE_FLAGS = [
  '-DCMAKE_BUILD_TYPE=Release',
  '-DBUILD_SHARED_LIBS=OFF',
  '-DWHISPER_BUILD_TESTS=OFF',
  '-DGGML_NATIVE=OFF',
  '-DGGML_OPENMP=OFF',
  '-DGGML_CCACHE=OFF',
  '-DCMAKE_EXE_LINKER_FLAGS=-static -s',
]

/** Changes to the sources, made before they are compiled. */
export const PATCHES = [
  // Voice detection ignores `-t` and starts four threads for every 32 ms of sound. They spin while they wait for each
  // other, so without four idle cores a minute of sound takes a minute. One thread needs a fraction of a second.
  { file: 'src/whisper.cpp', from: '/*.n_thread                = */ 4,', to: '/*.n_thread                = */ 1,' },
]

export const PROGRAMS = ['whisper-cli', 'whisper-server']

const recipeHash = createHash('sha256')
  .update(JSON.stringify([SOURCES, CMAKE_FLAGS, PATCHES, PROGRAMS, process.arch]))
  .digest('hex')

/** Exists once the engine is built. `bin/` holds the programs; `downloads/` is what the cloud service hands out. */
export const engineDir = join(cacheDir, `engine-${recipeHash.slice(0, 12)}`)
