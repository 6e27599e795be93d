import { finiteAt } from '../processor'
import { AEC_SAMPLE_RATE, type CancelBlock, QUANTUM } from '../protocol'

const MDF_FILTER_LENGTH = 8192
const SET_SAMPLING_RATE = 24
/** The same factor both ways, so that the round trip is symmetric. */
const FULL_SCALE = 32_767

interface Speex {
  memory: WebAssembly.Memory
  _initialize(): void
  malloc(bytes: number): number
  speex_echo_state_init(frameSize: number, filterLength: number): number
  speex_echo_state_reset(state: number): void
  speex_echo_ctl(state: number, request: number, value: number): number
  speex_echo_cancellation(state: number, microphone: number, reference: number, output: number): void
}

export interface MdfCanceller {
  cancel: CancelBlock
  reset(): void
}

/** The multi-delay filter of speexdsp, for one quantum at a time. It prints a warning whenever it resets itself. */
export async function createMdfCanceller(bytes: BufferSource, onWarning: () => void): Promise<MdfCanceller> {
  const succeed = () => 0
  const { instance } = await WebAssembly.instantiate(bytes, {
    wasi_snapshot_preview1: { fd_close: succeed, fd_seek: succeed, proc_exit: succeed, fd_write: discardText },
  })
  const speex = instance.exports as unknown as Speex
  const memory = new DataView(speex.memory.buffer)

  /** Without the count of bytes the C library repeats the write for ever, which freezes the audio thread. */
  function discardText(_file: number, vectors: number, count: number, written: number): number {
    let length = 0
    for (let index = 0; index < count; index++) length += memory.getUint32(vectors + 8 * index + 4, true)
    memory.setUint32(written, length, true)
    onWarning()
    return 0
  }

  speex._initialize()
  const state = speex.speex_echo_state_init(QUANTUM, MDF_FILTER_LENGTH)
  // At its default of 8 kHz the canceller takes 5 to 16 dB off the near voice.
  const rate = speex.malloc(4)
  memory.setInt32(rate, AEC_SAMPLE_RATE, true)
  speex.speex_echo_ctl(state, SET_SAMPLING_RATE, rate)

  const allocate = () => new Int16Array(speex.memory.buffer, speex.malloc(2 * QUANTUM), QUANTUM)
  const [heard, played, rest] = [allocate(), allocate(), allocate()]
  return {
    cancel(microphone, reference, cleaned) {
      toIntegers(microphone, heard)
      toIntegers(reference, played)
      speex.speex_echo_cancellation(state, heard.byteOffset, played.byteOffset, rest.byteOffset)
      for (let at = 0; at < QUANTUM; at++) cleaned[at] = (rest[at] ?? 0) / FULL_SCALE
    },
    reset: () => speex.speex_echo_state_reset(state),
  }
}

function toIntegers(samples: Float32Array, integers: Int16Array): void {
  for (let at = 0; at < QUANTUM; at++) {
    integers[at] = Math.round(Math.max(-1, Math.min(1, finiteAt(samples, at))) * FULL_SCALE)
  }
}
