import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { Spinner } from '@renderer/components/ui/Spinner'
import { commonWords, useT } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { Sparkles, X } from 'lucide-react'
import { Link } from 'react-router'
import { useRename } from './use-rename'
import type { SuggestedNames } from './use-suggest-names'
import { readerFrameWords } from './words'

interface SuggestNamesProps {
  recording: OpenRecording
  suggestions: SuggestedNames
}

/** Other titles for the recording, beside the one that it has. */
export function SuggestNames({ recording, suggestions }: SuggestNamesProps) {
  const { t } = useT(readerFrameWords)
  const common = useT(commonWords)
  const rename = useRename(recording)
  const { isOpen, open, close, status, names, error, lacksModel, generate } = suggestions
  const stored = recording.detail.suggestedTranscriptName?.trim()

  function apply(name: string) {
    close()
    void rename(name)
  }

  return (
    <Popover open={isOpen} onOpenChange={(isOpen) => (isOpen ? open() : close())}>
      {stored && stored !== recording.title ? (
        <PopoverAnchor asChild>
          <IconButton
            size="sm"
            label={t('readerUseName', { name: stored })}
            data-reader-suggested-name
            onClick={() => apply(stored)}
          >
            <Sparkles className="text-aitx" />
          </IconButton>
        </PopoverAnchor>
      ) : (
        <PopoverTrigger asChild>
          <IconButton size="sm" label={t('readerSuggestNames')}>
            <Sparkles className="text-aitx" />
          </IconButton>
        </PopoverTrigger>
      )}
      <PopoverContent align="start" aria-label={t('readerSuggestNames')} className="w-80 p-2">
        <div className="flex items-center justify-between ps-2.5">
          <h2 className="font-strong">{t('readerSuggestNames')}</h2>
          <IconButton size="sm" label={common.t('close')} onClick={close}>
            <X />
          </IconButton>
        </div>
        <div role="status" className="flex flex-col py-1">
          {status === 'working' && (
            <p className="flex items-center gap-2 px-2.5 py-2 text-tx2">
              <Spinner className="size-3.5" />
              {t('readerNamesWorking')}
            </p>
          )}
          {status === 'failed' && <p className="px-2.5 py-2 text-tx2">{error}</p>}
          {status === 'ready' &&
            names.map((name) => (
              <Button
                key={name}
                variant="ghost"
                onClick={() => apply(name)}
                className="h-auto justify-start px-2.5 py-2"
              >
                <bdi className="wrap-anywhere whitespace-normal text-start text-tx">{name}</bdi>
              </Button>
            ))}
        </div>
        <div className="flex">
          {lacksModel && (
            <Button asChild size="sm">
              <Link to={LOCAL_MODE_SETTINGS}>{t('readerNamesSettings')}</Link>
            </Button>
          )}
          <Button variant="ghost" size="sm" disabled={status === 'working'} onClick={generate}>
            {common.t('tryAgain')}
          </Button>
        </div>
      </PopoverContent>
    </Popover>
  )
}
