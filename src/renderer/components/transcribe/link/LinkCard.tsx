import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { ImportProgress } from '../ImportProgress'
import { ImportRow } from '../ImportRow'
import { importWords } from '../words'
import type { LinkImport } from './link-import'
import { detectPlatform, getUrlIcon } from './platforms'

interface LinkCardProps {
  link: LinkImport
  onCancelDownload(): void
  onRetry(url: string): void
  onRemove(): void
}

export function LinkCard({ link, onCancelDownload, onRetry, onRemove }: LinkCardProps) {
  const { t } = useT(importWords)
  const { url, status, progress, error, errorDetail } = link
  const platform = detectPlatform(url ?? '')
  const isDownloading = status === 'starting'
  return (
    <Card className="py-2">
      <ul>
        <ImportRow
          row={link}
          icon={getUrlIcon(platform)}
          action={isDownloading ? { label: t('importCancel'), run: onCancelDownload } : undefined}
          onRetry={url ? () => onRetry(url) : undefined}
          onRemove={onRemove}
        >
          {isDownloading ? (
            <DownloadProgress platform={platform ?? ''} percent={progress} />
          ) : (
            errorDetail && <DownloadFailure sentence={error} detail={errorDetail} />
          )}
        </ImportRow>
      </ul>
    </Card>
  )
}

function DownloadProgress({ platform, percent }: { platform: string; percent?: number }) {
  const { t } = useT(importWords)
  if (percent === 100) return <ImportProgress label={t('socialConverting')} />
  const label = joinLine(t('socialDownloadingFrom', { platform }), percent !== undefined && `${percent}%`)
  return <ImportProgress label={label} percent={percent} />
}

function DownloadFailure({ sentence, detail }: { sentence?: string; detail: string }) {
  return (
    <>
      <p role="alert">{sentence}</p>
      <p dir="auto" title={detail} className="truncate text-note text-tx3">
        {detail}
      </p>
    </>
  )
}
