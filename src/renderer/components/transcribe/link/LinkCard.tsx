import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { ImportProgress } from '../ImportProgress'
import { ImportRow } from '../ImportRow'
import { importWords } from '../words'
import type { LinkImport } from './link-import'
import { linkProgress } from './link-progress'
import { PlatformIcon } from './PlatformIcon'
import { detectPlatform } from './platforms'

interface LinkCardProps {
  link: LinkImport
  onCancelDownload(): void
  /** Missing when only this computer can fetch the link. */
  onImportInCloud?(): void
  onRetry?(): void
  onRemove(): void
}

export function LinkCard({ link, onCancelDownload, onImportInCloud, onRetry, onRemove }: LinkCardProps) {
  const { t } = useT(importWords)
  const { url, status } = link
  const isFetching = status === 'starting' || status === 'sending'
  return (
    <Card className="py-2">
      <ul>
        <ImportRow
          row={link}
          icon={<PlatformIcon platform={detectPlatform(url ?? '')} />}
          action={isFetching ? { label: t('importCancel'), run: onCancelDownload } : undefined}
          onRetry={onRetry}
          onRemove={onRemove}
        >
          {isFetching && <ImportProgress {...linkProgress(link)} />}
        </ImportRow>
      </ul>
      {onImportInCloud && (
        <p className="pb-2 text-small text-tx2">
          {t('urlImportOffer')}{' '}
          <Button variant="link" size="sm" onClick={onImportInCloud}>
            {t('urlImportStart')}
          </Button>
        </p>
      )}
    </Card>
  )
}
