/*
 * Picks the icon of an activity item from its outcome, its id, its state or its kind, in that
 * order.
 */
import type { ActivityItem, ActivityKind } from '@renderer/lib/activity/items'
import {
  AudioLines,
  CircleCheck,
  Clock,
  CloudUpload,
  Download,
  LifeBuoy,
  type LucideIcon,
  Mic,
  Monitor,
  RefreshCw,
  Save,
  Sparkles,
  TriangleAlert,
  Video,
  WifiOff,
} from 'lucide-react'

const KIND_ICONS: Record<ActivityKind, LucideIcon> = {
  recording: Mic,
  save: Save,
  transcription: AudioLines,
  'post-processing': Sparkles,
  upload: CloudUpload,
  transfer: CloudUpload,
  sync: RefreshCw,
  download: Download,
  update: Download,
  recovery: LifeBuoy,
}

/**
 * The order matters: a failed 'recording:screen' gets the triangle and not the monitor.
 */
export function iconFor({ id, kind, status }: ActivityItem): LucideIcon {
  if (status === 'success') return CircleCheck
  if (status === 'failed') return TriangleAlert
  if (id === 'recording:meeting') return Video
  if (id === 'recording:screen') return Monitor
  if (id === 'sync:offline') return WifiOff
  // A waiting upload gets the clock, while a waiting recording goes on to its microphone.
  if (status === 'waiting' && kind !== 'recording') return Clock
  return KIND_ICONS[kind]
}
