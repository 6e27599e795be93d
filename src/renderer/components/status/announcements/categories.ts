/*
 * Maps an announcement's category to the icon and colours that both the strip and the dialog use.
 */
import type { Announcement } from '@shared/cloud/announcements'
import { Sparkles, TriangleAlert, Wrench } from 'lucide-react'

/**
 * Shared by two categories and the fallback in `lookOf`, so a change here shows in all three.
 */
const NEWS = { Icon: Sparkles, fillClasses: 'bg-accbg', iconClasses: 'text-acctx' }

const LOOKS = {
  update: NEWS,
  feature: NEWS,
  maintenance: { Icon: Wrench, fillClasses: 'bg-warnbg', iconClasses: 'text-warn' },
  incident: { Icon: TriangleAlert, fillClasses: 'bg-badbg', iconClasses: 'text-bad' },
}

/** A category that only a newer service knows looks like news. */
export function lookOf({ category }: Announcement) {
  return LOOKS[category] ?? NEWS
}

export interface AnnouncementProps {
  announcement: Announcement
  onDismiss(): void
}
