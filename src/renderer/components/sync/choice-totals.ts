import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import type { CloudSyncSize } from '@bridge/namespaces/offline/queue'

interface Total {
  bytes: number
  /** False when a part of it is an estimate. */
  isExact: boolean
}

/** What each level would send of these recordings together. */
export function choiceTotals(sizes: readonly CloudSyncSize[]): Record<CloudSyncLevel, Total> {
  const sum = (read: (size: CloudSyncSize) => number) =>
    sizes.reduce((bytes, size) => bytes + Math.max(0, read(size)), 0)
  const text = sum(({ transcriptBytes }) => transcriptBytes)
  return {
    text: { bytes: text, isExact: true },
    audio: {
      bytes: text + sum(({ audioBytes }) => audioBytes),
      isExact: sizes.every(({ audioBytes, audioExact }) => audioExact || audioBytes === 0),
    },
    everything: { bytes: text + sum(({ recordingBytes }) => recordingBytes), isExact: true },
  }
}
