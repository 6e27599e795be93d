/*
 * Joins two queries and the download events into one set of facts. The first query asks for the
 * engine and the models, and only when both are there does the second ask for the hardware.
 * Progress events supply the percentage, and the end of a download clears it and has the first
 * query read again.
 */
import { desktop } from '@renderer/lib/desktop'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { LocalModeFacts } from './local-mode-line'

/** How ready this computer is to work alone. What cannot be read counts as not there. */
export function useLocalModeFacts(): LocalModeFacts {
  const { models, hardware } = desktop.offline
  const [percent, setPercent] = useState<number | null>(null)
  const readiness = useQuery({ queryKey: ['offline-readiness'], queryFn: readReadiness, staleTime: 0 })
  const { isReady = false, modelsDownloading = false } = readiness.data ?? {}
  // Detection is tried once without a retry, and a result never goes stale. Until there is one,
  // hasAccelerator stays null.
  const profile = useQuery({
    queryKey: ['hardware-profile'],
    queryFn: () => hardware.detect(),
    enabled: isReady,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })

  function onDownloadEnded() {
    setPercent(null)
    void readiness.refetch()
  }

  useSubscription(models.onProgress, (progress) => {
    setPercent(progress.totalBytes > 0 ? progress.percent : null)
    // Progress without a known download means the last reading is out of date. A fetch already
    // under way is left to finish, so a run of events does not keep restarting it.
    if (!modelsDownloading) void readiness.refetch({ cancelRefetch: false })
  })
  useSubscription(models.onComplete, onDownloadEnded)
  useSubscription(models.onError, onDownloadEnded)
  useSubscription(models.onCancelled, onDownloadEnded)

  return {
    overall: isReady ? 'ready' : 'setup-needed',
    hasAccelerator: profile.data?.hasAccelerator ?? null,
    modelsDownloading,
    downloadProgressPercent: percent,
  }
}

async function readReadiness() {
  // Each call catches its own failure, so one that fails does not discard the answer of the other.
  const [engine, models] = await Promise.all([
    desktop.engine.status().catch(() => null),
    desktop.offline.models.listStates().catch(() => []),
  ])
  return {
    isReady: Boolean(engine?.installed) && models.some(({ state }) => state === 'ready'),
    modelsDownloading: models.some(({ state }) => state === 'downloading'),
  }
}
