import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import { tryLivePreviewAgain, useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { useState } from 'react'
import { liveWords } from './words'

interface PreviewNoticeProps {
  /** What becomes of the words. By default, what a meeting does with them. */
  body?: string
}

/** Stands in for the transcript. It goes only when the main process reports the preview live again. */
export function PreviewNotice({ body }: PreviewNoticeProps) {
  const { t } = useT(liveWords)
  const isOff = useLivePreviewPace((pace) => pace.reason === 'off')
  const [request, setRequest] = useState<'none' | 'running' | 'failed'>('none')

  async function show() {
    setRequest('running')
    setRequest((await tryLivePreviewAgain()) ? 'none' : 'failed')
  }

  return (
    <div role="status" className="flex min-h-0 flex-1 overflow-y-auto">
      <EmptyState
        className="m-auto py-2 [@media(height<800px)]:*:first:hidden"
        title={t(isOff ? 'livePreviewOff' : 'livePreviewAside')}
        description={request === 'failed' ? t('livePreviewFailed') : (body ?? t('livePreviewBody'))}
        action={
          <Button loading={request === 'running'} onClick={show}>
            {t('livePreviewShow')}
          </Button>
        }
      />
    </div>
  )
}
