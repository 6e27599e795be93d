import { LevelMeter } from '@renderer/lib/audio/levels'
import { openMicrophone } from '@renderer/lib/audio/microphone/open'
import { closeContext, stopTracks } from '@renderer/lib/audio/release'
import { useEffect, useState } from 'react'

export const LEVEL_INTERVAL_MS = 80

/** The RMS of one input, which is held open only while `isActive`. */
export function useMicTestLevel(isActive: boolean, deviceId?: string): { level: number; failed: boolean } {
  const [level, setLevel] = useState(0)
  const [failed, setFailed] = useState(false)

  useEffect(() => {
    if (!isActive) return
    const listening = new AbortController()
    setFailed(false)
    followLevel(deviceId, setLevel, listening.signal).catch(() => setFailed(!listening.signal.aborted))
    return () => {
      listening.abort()
      setLevel(0)
    }
  }, [isActive, deviceId])

  return { level, failed }
}

async function followLevel(deviceId: string | undefined, onLevel: (rms: number) => void, signal: AbortSignal) {
  const { stream } = await openMicrophone(deviceId)
  if (signal.aborted) return stopTracks(stream)
  signal.addEventListener('abort', () => stopTracks(stream))

  const context = new AudioContext()
  signal.addEventListener('abort', () => void closeContext(context))
  const meter = new LevelMeter(context.createMediaStreamSource(stream), 1024)
  const timer = setInterval(() => onLevel(meter.readRms()), LEVEL_INTERVAL_MS)
  signal.addEventListener('abort', () => clearInterval(timer))
}
