import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { Input } from '@renderer/components/ui/Input'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import { isFocusUnplaced } from '@renderer/lib/navigation/page-focus'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { ImportProgress } from '../ImportProgress'
import { ImportRow } from '../ImportRow'
import { forgetFailedJob, isUnderWay } from '../imports'
import { EngineSection } from '../options/EngineSection'
import { useLocalTranscriptionRouting, useStartOnceKnown } from '../options/use-local-transcription-routing'
import { importWords } from '../words'
import { cancelLink, canImportInCloud, resumeCloudLink, startCloudLink, transcribeImported } from './cloud-link'
import {
  followLinkJobs,
  type LinkImport,
  removeLink,
  retryLinkJob,
  startLinkImport,
  useLinkImport,
} from './link-import'
import { linkProgress } from './link-progress'
import { PlatformIcon } from './PlatformIcon'
import { detectPlatform, parseLink, SOCIAL_PLATFORMS } from './platforms'
import { UrlImportModal } from './UrlImportModal'

export function SocialMediaPanel() {
  const { t } = useT(importWords)
  const routing = useLocalTranscriptionRouting('social')
  const link = useLinkImport()
  const [text, setText] = useState('')
  const [isInvalid, setInvalid] = useState(false)
  const [isImporting, setImporting] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const fieldId = useId()
  const problemId = useId()
  const isBusy = isUnderWay(link?.status)

  useEffect(() => {
    resumeCloudLink()
    void followLinkJobs()
    // Whoever came to paste a link does so at once.
    if (isFocusUnplaced()) field.current?.focus()
  }, [])
  useWindowEvent('paste', (event) => {
    if (event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')) return
    event.preventDefault()
    setText(event.clipboardData?.getData('text/plain').trim() ?? '')
    field.current?.focus()
  })

  const start = useStartOnceKnown(routing, (url: string, earlier?: LinkImport) => {
    // What the person keeps on this computer stays there, also when it is tried again.
    if (routing.engine === 'cloud' && !earlier?.isKeptHere) {
      if (earlier) forgetFailedJob(earlier)
      void startCloudLink(url, routing.cloudRequest, earlier)
    } else {
      routing.startWhenReady((options) => {
        if (earlier) forgetFailedJob(earlier)
        const cloudSyncOptedOut = options.cloudSyncOptedOut || earlier?.isKeptHere === true
        return startLinkImport(url, { ...options, cloudSyncOptedOut })
      })
    }
  })

  function retryOf(earlier: LinkImport) {
    const { url, canRetryJob } = earlier
    if (canRetryJob) return () => void retryLinkJob(earlier)
    return url ? () => start(url, earlier) : undefined
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    const url = parseLink(text)
    setInvalid(!url)
    field.current?.select()
    if (url) start(url.href)
  }

  function closeCard(close: () => void) {
    close()
    field.current?.focus()
  }

  return (
    <>
      <div className="flex flex-col gap-4">
        <form onSubmit={submit}>
          <label htmlFor={fieldId} className="font-strong">
            {t('socialLabel')}
          </label>
          <div className="relative mt-2 flex gap-2">
            <PlatformIcon
              platform={detectPlatform(text)}
              className="pointer-events-none absolute start-3.5 top-3.5 text-tx2"
            />
            <Input
              ref={field}
              id={fieldId}
              data-panel-start
              inputMode="url"
              spellCheck={false}
              placeholder={t('socialPlaceholder')}
              aria-invalid={isInvalid}
              aria-describedby={isInvalid ? problemId : undefined}
              className="h-11 flex-1 text-ellipsis ps-10"
              value={text}
              onChange={({ target }) => {
                setText(target.value)
                setInvalid(false)
              }}
            />
            <Button type="submit" variant="main" size="lg" disabled={isBusy}>
              {t('socialStart')}
            </Button>
          </div>
          {isInvalid && (
            <p id={problemId} role="alert" className="mt-1.5 text-bad text-small">
              {t('socialInvalid')}
            </p>
          )}
        </form>
        {link ? (
          <LinkCard
            link={link}
            onCancelDownload={() => closeCard(() => cancelLink(link))}
            onImportInCloud={canImportInCloud(link) ? () => setImporting(true) : undefined}
            onRetry={retryOf(link)}
            onRemove={() => closeCard(() => removeLink(link))}
          />
        ) : (
          <PlatformGrid onClick={() => field.current?.focus()} />
        )}
      </div>
      <EngineSection routing={routing} />
      {isImporting && link?.url && (
        <UrlImportModal
          name={link.name}
          url={link.url}
          onImported={(imported) => {
            setImporting(false)
            void transcribeImported(link, imported, routing.cloudRequest)
          }}
          onClose={() => setImporting(false)}
        />
      )}
    </>
  )
}

function PlatformGrid({ onClick }: { onClick(): void }) {
  const { t } = useT(importWords)
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a click only focuses the field, which the keyboard reaches by itself
    <ul aria-label={t('socialPlatforms')} onClick={onClick} className="flex flex-wrap gap-1.5">
      {SOCIAL_PLATFORMS.map(({ name }) => (
        <li key={name} className="flex h-7 items-center gap-1.5 rounded-chip bg-muted px-2.5 text-small text-tx2">
          <PlatformIcon platform={name} isPlain className="size-3.5 text-tx3" />
          {name}
        </li>
      ))}
    </ul>
  )
}

interface LinkCardProps {
  link: LinkImport
  onCancelDownload(): void
  /** Missing when only this computer can fetch the link. */
  onImportInCloud?(): void
  onRetry?(): void
  onRemove(): void
}

function LinkCard({ link, onCancelDownload, onImportInCloud, onRetry, onRemove }: LinkCardProps) {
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
          {withElementAfter(
            t('urlImportOffer'),
            <Button variant="link" size="sm" onClick={onImportInCloud}>
              {t('urlImportStart')}
            </Button>,
          )}
        </p>
      )}
    </Card>
  )
}
