import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import { tryLivePreviewAgain, useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import type { PreviewPaceReason } from '@shared/recordings/live-events'
import { useState } from 'react'
import { liveWords } from './words'

const REASON_KEYS = {
  off: 'livePreviewReasonOff',
  'no-gpu': 'livePreviewReasonNoGpu',
  behind: 'livePreviewReasonBehind',
  asked: null,
} as const satisfies Record<PreviewPaceReason, string | null>

interface PreviewNoticeProps {
  /** What becomes of the words. By default, what a meeting does with them. */
  body?: string
}

/** The button goes with the notice, and the words take its place. */
function passFocusOn(notice: HTMLElement | null) {
  const place = notice?.parentElement
  return () => {
    requestAnimationFrame(() => takeLostFocus(place?.querySelector<HTMLElement>('section[tabindex]') ?? null))
  }
}

/** Stands in for the transcript. It goes only when the main process reports the preview live again. */
export function PreviewNotice({ body }: PreviewNoticeProps) {
  const { t } = useT(liveWords)
  const reason = useLivePreviewPace((pace) => pace.reason)
  const reasonKey = reason && REASON_KEYS[reason]
  const [request, setRequest] = useState<'none' | 'running' | 'failed'>('none')

  async function show() {
    setRequest('running')
    setRequest((await tryLivePreviewAgain()) ? 'none' : 'failed')
  }

  return (
    <div ref={passFocusOn} role="status" className="flex min-h-0 flex-1 overflow-y-auto">
      <EmptyState
        className="m-auto py-2 [@media(height<800px)]:*:first:hidden"
        title={t(reason === 'off' ? 'livePreviewOff' : 'livePreviewAside')}
        description={
          request === 'failed'
            ? t('livePreviewFailed')
            : `${reasonKey ? t(reasonKey) : ''} ${body ?? t('livePreviewBody')}`
        }
        action={
          <Button loading={request === 'running'} onClick={show}>
            {t('livePreviewShow')}
          </Button>
        }
      />
    </div>
  )
}
