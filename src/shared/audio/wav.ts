import { errorMessage } from '../errors'

/** The length of the header of the WAV files that we write. A file that is no longer holds no sound. */
export const WAV_HEADER_BYTES = 44

/** How much of a file's beginning `assessWavHeader` needs. */
export const WAV_HEADER_PROBE_BYTES = 4096

const PCM = 1
const EXTENSIBLE = 65534

interface WavFormat {
  channels: number
  sampleRate: number
  /** Bytes for one sample of all channels. */
  blockAlign: number
  bitsPerSample: number
}

export interface WavLayout extends WavFormat {
  dataOffset: number
  /** How many bytes of samples can be read. */
  dataBytes: number
}

type WavHeaderAssessment = { trustworthy: true } | { trustworthy: false; reason: string }

/** A plain PCM header for `dataBytes` bytes of samples. */
export function wavHeader(format: WavFormat, dataBytes: number): Uint8Array {
  const header = new TextEncoder().encode('RIFF....WAVEfmt ....................data....')
  const view = new DataView(header.buffer)
  view.setUint32(4, 36 + dataBytes, true)
  view.setUint32(16, 16, true)
  view.setUint16(20, PCM, true)
  view.setUint16(22, format.channels, true)
  view.setUint32(24, format.sampleRate, true)
  view.setUint32(28, format.sampleRate * format.blockAlign, true)
  view.setUint16(32, format.blockAlign, true)
  view.setUint16(34, format.bitsPerSample, true)
  view.setUint32(40, dataBytes, true)
  return header
}

/** Finds the samples from a file's first bytes. Throws when it is no PCM WAV. */
export function parseWavLayout(head: Uint8Array, fileSize: number): WavLayout {
  const layout = parseDeclaredLayout(head)
  const available = fileSize - layout.dataOffset
  // A writer that never patched its header leaves 0 or a huge value.
  return layout.dataBytes > 0 && layout.dataBytes <= available ? layout : { ...layout, dataBytes: available }
}

/** Whether a strict reader, such as whisper's, can take the file as it is. Never throws. */
export function assessWavHeader(head: Uint8Array, fileSize: number): WavHeaderAssessment {
  try {
    const { bitsPerSample, blockAlign, channels, sampleRate, dataOffset, dataBytes } = parseDeclaredLayout(head)
    if (bitsPerSample !== 16) return { trustworthy: false, reason: `samples have ${bitsPerSample} bits, not 16` }
    if (!channels || !sampleRate || blockAlign !== channels * 2) {
      return { trustworthy: false, reason: 'the format contradicts itself' }
    }
    if (dataBytes === 0 || dataOffset + dataBytes > fileSize) {
      return { trustworthy: false, reason: `the header declares ${dataBytes} bytes in a file of ${fileSize}` }
    }
    return { trustworthy: true }
  } catch (error) {
    return { trustworthy: false, reason: errorMessage(error) }
  }
}

function parseDeclaredLayout(head: Uint8Array): WavLayout {
  const view = new DataView(head.buffer, head.byteOffset, head.byteLength)
  const tagAt = (offset: number) => String.fromCharCode(...head.subarray(offset, offset + 4))
  if (tagAt(0) !== 'RIFF' || tagAt(8) !== 'WAVE') throw new Error('not a RIFF/WAVE file')

  let format: WavFormat | undefined
  for (let offset = 12; offset + 8 <= head.length; ) {
    const body = offset + 8
    const length = view.getUint32(offset + 4, true)
    if (tagAt(offset) === 'fmt ' && body + 16 <= head.length) format = parseFormat(view, body)
    if (tagAt(offset) === 'data') {
      if (!format) throw new Error('WAV data before fmt')
      return { ...format, dataOffset: body, dataBytes: length }
    }
    offset = body + length + (length % 2)
  }
  throw new Error('WAV has no data chunk')
}

function parseFormat(view: DataView, body: number): WavFormat {
  const code = view.getUint16(body, true)
  if (code !== PCM && code !== EXTENSIBLE) throw new Error(`unsupported WAV format ${code}`)
  return {
    channels: view.getUint16(body + 2, true),
    sampleRate: view.getUint32(body + 4, true),
    blockAlign: view.getUint16(body + 12, true),
    bitsPerSample: view.getUint16(body + 14, true),
  }
}
