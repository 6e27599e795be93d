import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { ACCEPTED_FILES, COMMON_UPLOAD_FORMATS, formatUploadFormats } from '@renderer/lib/media/supported-files'
import { type ChangeEvent, type Ref, useRef } from 'react'
import { importWords } from '../words'

interface UploadDropZoneProps {
  /** Leaves the room, and the main action, to the list. */
  isCompact: boolean
  chooseButton: Ref<HTMLButtonElement>
  onFiles(files: File[]): void
}

/** The zone only invites a drop: the whole window takes dropped files. */
export function UploadDropZone({ isCompact, chooseButton, onFiles }: UploadDropZoneProps) {
  const { t } = useT(importWords)
  const locale = useEffectiveUiLanguage()
  const fileInput = useRef<HTMLInputElement>(null)

  function takeFiles({ target }: ChangeEvent<HTMLInputElement>) {
    onFiles([...(target.files ?? [])])
    // Otherwise the same file could not be chosen twice in a row.
    target.value = ''
  }

  return (
    <div
      className={cn(
        'flex items-center gap-4 rounded-card border border-line2 border-dashed',
        isCompact ? 'px-5 py-3' : 'flex-col p-9 text-center',
      )}
    >
      <LogoBars size={isCompact ? 'md' : 'lg'} className={cn(isCompact && 'w-8 justify-center @max-lg/page:hidden')} />
      <div className="min-w-0 flex-1">
        <p className={isCompact ? 'font-label' : 'font-strong text-head'}>{t('uploadDragDrop')}</p>
        <p className="text-small text-tx2">
          {COMMON_UPLOAD_FORMATS}{' '}
          <Popover>
            <PopoverTrigger asChild>
              <Button variant="link" size="sm">
                {t('uploadAndMore')}
              </Button>
            </PopoverTrigger>
            <PopoverContent className="text-small">{formatUploadFormats(locale)}</PopoverContent>
          </Popover>
        </p>
      </div>
      <Button
        ref={chooseButton}
        data-panel-start
        variant={isCompact ? 'soft' : 'main'}
        onClick={() => fileInput.current?.click()}
      >
        {t('uploadChoose')}
      </Button>
      <input ref={fileInput} type="file" hidden multiple accept={ACCEPTED_FILES} onChange={takeFiles} />
    </div>
  )
}
