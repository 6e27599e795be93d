import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'
import { importWords } from '../words'
import type { UploadFile } from './upload-files'

export function UploadCompletedSummary({ files }: { files: readonly UploadFile[] }) {
  const { t } = useT(importWords)
  const count = files.filter(({ status }) => status === 'completed').length
  if (count === 0) return null
  return (
    <div role="status">
      <p className="font-label">{t('uploadCompletedSummary', { count })}</p>
      <p className="text-small text-tx2">
        {t('uploadCompletedHint')}{' '}
        <Button asChild variant="link" size="sm">
          <Link to={PLACES.all.href}>{t('importViewAll')}</Link>
        </Button>
      </p>
    </div>
  )
}
