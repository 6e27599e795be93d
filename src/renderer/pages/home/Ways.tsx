import { useT } from '@renderer/lib/i18n'
import { type TranscribeTab, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { openMeetingStart } from '@renderer/meeting/start/open-start'
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { homeWords } from './words'

const WAY_CLASSES =
  'surface-2 flex flex-1 items-center gap-3.5 rounded-card px-4 py-3 text-start shadow-elev2 inset-ring inset-ring-edge-2 transition hover:inset-ring-line2 @4xl/page:gap-5 @4xl/page:px-5.5'

/** Three things that a newcomer can do at once. */
export function Ways() {
  const { t } = useT(homeWords)
  const toRecord = { to: PLACES.record.href, onClick: () => openMeetingStart('microphone') }
  const toHub = (tab: TranscribeTab) => ({
    to: PLACES.upload.href,
    onClick: () => useTranscribeHubStore.getState().requestFocus('active', tab),
  })
  return (
    <div className="flex flex-col gap-3">
      <Link {...toRecord} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobCaptionsTitle')} body={t('v2HomeJobCaptionsBody')}>
          <path d="M2 8v9" className="stroke-voice-1" />
          <path d="M2 28v9" className="stroke-voice-2" />
          <path d="M13 8h48M13 17h30M13 28h38M13 37h54" className="stroke-line2" />
        </Way>
      </Link>
      <Link {...toHub('upload')} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobFileTitle')} body={t('v2HomeJobFileBody')}>
          <path
            d="M8 1h22l13 13v22a7 7 0 0 1-7 7H8a7 7 0 0 1-7-7V8a7 7 0 0 1 7-7z"
            className="fill-none stroke-2 stroke-line2"
          />
          <path d="M9 24v4M15.5 19v14M22 15v21M28.5 20v12M35 24v4" className="stroke-tx2" />
        </Way>
      </Link>
      <Link {...toHub('social')} draggable={false} className={WAY_CLASSES}>
        <Way title={t('v2HomeJobLinkTitle')} body={t('v2HomeJobLinkBody')}>
          <rect x="1" y="11" width="70" height="22" rx="11" className="fill-none stroke-2 stroke-line2" />
          <path d="M13 21v2M20 18.5v7M27 20v4" className="stroke-tx2" />
          <path d="M36 22h23" className="stroke-line2" />
        </Way>
      </Link>
    </div>
  )
}

/** `children` are the strokes of its drawing. */
function Way({ title, body, children }: { title: string; body: string; children: ReactNode }) {
  return (
    <>
      <svg
        aria-hidden
        viewBox="0 0 72 44"
        strokeWidth={4}
        strokeLinecap="round"
        className="w-14 shrink-0 @4xl/page:w-18 rtl:-scale-x-100"
      >
        {children}
      </svg>
      <span className="wrap-anywhere min-w-0 flex-1">
        <span className="block font-strong text-head">{title}</span>
        <span className="text-tx2">{body}</span>
      </span>
      <ChevronRight className="hidden text-tx3 @4xl/page:block rtl:-scale-x-100" />
    </>
  )
}
