/** The browser's `navigator.connection`. */
interface NetworkInformation {
  saveData?: boolean
  /** Mbit/s */
  downlink?: number
  effectiveType?: string
}

const LARGE_FILE_BYTES = 512 * 1024 * 1024

const BY_DOWNLINK = [
  { from: 25, parts: 6 },
  { from: 12, parts: 5 },
  { from: 6, parts: 4 },
  { from: 2, parts: 2 },
]
const BY_CONNECTION_TYPE: Record<string, number> = { '4g': 4, '3g': 2, '2g': 1, 'slow-2g': 1 }

/** How many parts are sent at once. */
export function getMultipartConcurrency(
  sizeBytes: number,
  partCount: number,
  network = (navigator as { connection?: NetworkInformation }).connection,
): number {
  return Math.max(1, Math.min(allowedByNetwork(network ?? {}), sizeBytes > LARGE_FILE_BYTES ? 5 : 4, partCount))
}

function allowedByNetwork({ saveData, downlink, effectiveType = '' }: NetworkInformation): number {
  if (saveData) return 1
  if (downlink) return BY_DOWNLINK.find(({ from }) => downlink >= from)?.parts ?? 1
  return BY_CONNECTION_TYPE[effectiveType] ?? 3
}
