import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import { tryLivePreviewAgain, useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { useState } from 'react'
import { liveWords } from './words'

/** Stands in for the transcript. It goes only when the main process reports the preview live again. */
export function PreviewNotice() {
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
        description={t(request === 'failed' ? 'livePreviewFailed' : 'livePreviewBody')}
        action={
          <Button loading={request === 'running'} onClick={show}>
            {t('livePreviewShow')}
          </Button>
        }
      />
    </div>
  )
}
