import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'
import { importWords } from '../words'
import type { UploadFile } from './upload-files'

export function UploadCompletedSummary({ files }: { files: readonly UploadFile[] }) {
  const { t } = useT(importWords)
  const done = files.filter(({ status }) => status === 'completed')
  const hereCount = done.filter(({ offlineJobId }) => offlineJobId).length
  const cloudCount = done.length - hereCount
  if (done.length === 0) return null
  return (
    <div role="status">
      {hereCount > 0 && <p className="font-label">{t('uploadCompletedSummary', { count: hereCount })}</p>}
      {cloudCount > 0 && <p className="font-label">{t('uploadSentSummary', { count: cloudCount })}</p>}
      <p className="text-small text-tx2">
        {t(cloudCount > 0 ? 'uploadSentHint' : 'uploadCompletedHint')}{' '}
        <Button asChild variant="link" size="sm">
          <Link to={PLACES.all.href}>{t('importViewAll')}</Link>
        </Button>
      </p>
    </div>
  )
}
