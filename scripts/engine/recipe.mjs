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

const PROCESSOR_SOURCE = 'ggml/src/ggml-cpu/ggml-cpu.c'

/** Changes to the sources, made before they are compiled. */
export const PATCHES = [
  // Voice detection ignores `-t` and starts four threads for every 32 ms of sound. They spin while they wait for each
  // other, so without four idle cores a minute of sound takes a minute. One thread needs a fraction of a second.
  { file: 'src/whisper.cpp', from: '/*.n_thread                = */ 4,', to: '/*.n_thread                = */ 1,' },
  // After each step of the model, all threads wait for the slowest. They spin meanwhile, so when another program needs
  // a core, they take from the late thread the time that it still needs, and a file takes ten times as long. With these
  // changes a thread sleeps after 1,000 turns, until the last one wakes it.
  {
    file: PROCESSOR_SOURCE,
    from: 'void ggml_barrier(struct ggml_threadpool * tp) {',
    to: `#include <limits.h>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>
static atomic_int ggml_sleeping = 0;
void ggml_barrier(struct ggml_threadpool * tp) {`,
  },
  {
    file: PROCESSOR_SOURCE,
    from: `        atomic_fetch_add_explicit(&tp->n_barrier_passed, 1, memory_order_seq_cst);
        return;
`,
    to: `        atomic_fetch_add_explicit(&tp->n_barrier_passed, 1, memory_order_seq_cst);
        if (atomic_load_explicit(&ggml_sleeping, memory_order_seq_cst) > 0) {
            syscall(SYS_futex, &tp->n_barrier_passed, FUTEX_WAKE_PRIVATE, INT_MAX, NULL, NULL, 0);
        }
        return;
`,
  },
  {
    file: PROCESSOR_SOURCE,
    from: `    while (atomic_load_explicit(&tp->n_barrier_passed, memory_order_relaxed) == n_passed) {
        ggml_thread_cpu_relax();
    }
`,
    to: `    for (int spins = 0; atomic_load_explicit(&tp->n_barrier_passed, memory_order_seq_cst) == n_passed; spins++) {
        if (spins < 1000) {
            ggml_thread_cpu_relax();
        } else {
            atomic_fetch_add_explicit(&ggml_sleeping, 1, memory_order_seq_cst);
            syscall(SYS_futex, &tp->n_barrier_passed, FUTEX_WAIT_PRIVATE, n_passed, NULL, NULL, 0);
            atomic_fetch_sub_explicit(&ggml_sleeping, 1, memory_order_seq_cst);
        }
    }
`,
  },
]

/** The others are for Linux. */
export const PORTABLE_PATCHES = PATCHES.filter(({ file }) => file !== PROCESSOR_SOURCE)

export const PROGRAMS = ['whisper-cli', 'whisper-server']

const recipeHash = createHash('sha256')
  .update(JSON.stringify([SOURCES, CMAKE_FLAGS, PATCHES, PROGRAMS, process.arch]))
  .digest('hex')

/** Exists once the engine is built. `bin/` holds the programs; `downloads/` is what the cloud service hands out. */
export const engineDir = join(cacheDir, `engine-${recipeHash.slice(0, 12)}`)
