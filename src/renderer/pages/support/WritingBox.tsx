import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Textarea } from '@renderer/components/ui/Textarea'
import { useT } from '@renderer/lib/i18n'
import { handleMarkdownShortcut } from '@renderer/lib/markdown/shortcuts'
import { notify } from '@renderer/lib/notify'
import { formatBytes } from '@renderer/lib/progress/sizes'
import type { useDraft } from '@renderer/lib/session/drafts'
import { LARGEST_ATTACHMENT_BYTES, MOST_ATTACHMENTS } from '@shared/cloud/support'
import { Image, Paperclip, X } from 'lucide-react'
import { type ChangeEvent, type ClipboardEvent, useRef } from 'react'
import type { TicketDraft } from './tickets'
import { supportWords } from './words'

interface WritingBoxProps {
  draft: TicketDraft
  change: ReturnType<typeof useDraft<TicketDraft>>['change']
  label: string
  placeholder: string
  rows: number
  canSend: boolean
  isSending: boolean
  onSend(): void
}

/** A message with its files. A pasted picture becomes a file. */
export function WritingBox({ draft, change, label, placeholder, rows, canSend, isSending, onSend }: WritingBoxProps) {
  const { t } = useT(supportWords)
  const fileInput = useRef<HTMLInputElement>(null)

  function add(files: File[]) {
    const tooLarge = files.find((file) => file.size > LARGEST_ATTACHMENT_BYTES)
    if (tooLarge) {
      const body = t('supportTooLargeBody', { size: formatBytes(LARGEST_ATTACHMENT_BYTES) })
      notify('error', t('supportTooLarge', { name: tooLarge.name }), { body })
    }
    const fitting = files.filter((file) => file.size <= LARGEST_ATTACHMENT_BYTES)
    const room = MOST_ATTACHMENTS - draft.files.length
    if (fitting.length > room) notify('error', t('supportTooMany', { count: MOST_ATTACHMENTS }))
    if (fitting.length > 0) change(({ files }) => ({ files: [...files, ...fitting.slice(0, room)] }))
  }
  function takeChosen({ target }: ChangeEvent<HTMLInputElement>) {
    add([...(target.files ?? [])])
    // Otherwise the same file could not be chosen twice in a row.
    target.value = ''
  }
  function takePictures(event: ClipboardEvent) {
    const pictures = [...event.clipboardData.items].flatMap((item) =>
      item.type.startsWith('image/') ? (item.getAsFile() ?? []) : [],
    )
    if (pictures.length === 0) return
    event.preventDefault()
    add(pictures)
  }

  return (
    <div className="flex flex-col gap-2.5">
      <Textarea
        aria-label={label}
        placeholder={placeholder}
        dir={draft.content ? 'auto' : undefined}
        style={{ minHeight: `${rows * 26 + 16}px` }}
        disabled={isSending}
        value={draft.content}
        className="field-sizing-content max-h-90 text-read"
        onChange={({ target }) => change({ content: target.value })}
        onKeyDown={(event) => handleMarkdownShortcut(event, draft.content, (content) => change({ content }))}
        onPaste={takePictures}
      />
      {draft.files.length > 0 && (
        <ul className="flex flex-wrap gap-2">
          {draft.files.map((file, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: pasted pictures all have the same name
            <li key={index} className="flex max-w-full items-center gap-2 rounded-control bg-fill ps-3 text-small">
              <bdi className="truncate">{file.name}</bdi>
              <span className="shrink-0 text-tx2">{formatBytes(file.size)}</span>
              <IconButton
                size="sm"
                label={t('supportRemoveFile', { name: file.name })}
                disabled={isSending}
                onClick={() => change({ files: draft.files.filter((each) => each !== file) })}
              >
                <X className="size-3.5" />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Button variant="outline" disabled={isSending} onClick={() => fileInput.current?.click()}>
          <Paperclip className="size-4" />
          {t('supportAttach')}
        </Button>
        <input ref={fileInput} type="file" hidden multiple onChange={takeChosen} />
        <p className="flex items-center gap-2 text-small text-tx2">
          <Image aria-hidden className="size-4 shrink-0" />
          {t('supportPasteHint')}
        </p>
        <Button variant="main" className="ms-auto" disabled={!canSend} loading={isSending} onClick={onSend}>
          {t('supportSend')}
        </Button>
      </div>
    </div>
  )
}
