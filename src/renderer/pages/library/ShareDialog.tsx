import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { Textarea } from '@renderer/components/ui/Textarea'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useDraft } from '@renderer/lib/session/drafts'
import { type FormEvent, useId, useState } from 'react'
import { enableLinks, inviteToRecordings, linkLines, parseEmails, type Split } from './bulk'
import { libraryPageWords } from './words'

interface ShareDialogProps {
  /** Null while it is closed. */
  shared: Split | null
  onClose(): void
}

export function ShareDialog({ shared, onClose }: ShareDialogProps) {
  // The dialog keeps its words while it fades out.
  const [shown, setShown] = useState(shared)
  if (shared && shared !== shown) setShown(shared)
  return (
    <Dialog open={shared !== null} onOpenChange={onClose}>
      <DialogContent {...(!shown?.skipped && { 'aria-describedby': undefined })}>
        {shown && <ShareForm {...shown} />}
      </DialogContent>
    </Dialog>
  )
}

const NO_ADDRESSES = { text: '' }

function ShareForm({ take: items, skipped }: Split) {
  const { t } = useT(libraryPageWords)
  const key = `share ${items.map(({ transcriptId }) => transcriptId).join(' ')}`
  const { draft, change, drop } = useDraft(key, NO_ADDRESSES)
  const fieldId = useId()
  const linksId = useId()
  const [error, setError] = useState<string | null>(null)
  /** Shown to be copied by hand when the clipboard did not take them: the links are on by then. */
  const [uncopied, setUncopied] = useState<string | null>(null)

  const [invite, isInviting] = useBusyAction(async () => {
    const { emails, invalid } = parseEmails(draft.text)
    if (invalid.length > 0) return setError(t('v2LibraryShareInvalidEmails', { emails: invalid.join(', ') }))
    if (emails.length === 0) return setError(t('shareModalInvalidEmail'))
    setError(null)
    const { done, failed, invalidEmails } = await inviteToRecordings(
      items.flatMap(({ transcriptId }) => transcriptId ?? []),
      emails,
    )
    if (invalidEmails.length > 0) setError(t('v2LibraryShareInvalidEmails', { emails: invalidEmails.join(', ') }))
    if (done.length === 0) return void notify('error', t('v2LibraryShareInviteFailed'))
    if (failed.length > 0) return void notify('error', t('v2LibraryShareInvitePartial', { count: failed.length }))
    notify('success', t('v2LibraryShareInvited', { count: done.length }))
    drop()
  })

  const [copyLinks, isCopying] = useBusyAction(async () => {
    const { links, failed } = await enableLinks(items)
    if (links.length === 0) return void notify('error', t('v2LibraryShareLinksFailed'))
    const lines = linkLines(links)
    try {
      await navigator.clipboard.writeText(lines)
    } catch (reason) {
      console.warn('[library] the links were not copied:', reason)
      return setUncopied(lines)
    }
    if (failed.length > 0) {
      return void notify('error', t('v2LibraryShareLinksPartial', { count: links.length, failed: failed.length }))
    }
    notify('success', t('v2LibraryShareLinksCopied', { count: links.length }))
  })

  function submit(event: FormEvent) {
    event.preventDefault()
    void invite()
  }

  return (
    <form onSubmit={submit} className="contents">
      <DialogHeader>
        <DialogTitle>{t('v2LibraryShareTitle', { count: items.length })}</DialogTitle>
        {skipped > 0 && <DialogDescription>{t('v2LibraryBulkSkippedCloud', { count: skipped })}</DialogDescription>}
      </DialogHeader>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={fieldId}>{t('v2LibraryShareEmails')}</Label>
        <Input
          id={fieldId}
          value={draft.text}
          placeholder="name@example.com"
          aria-invalid={error !== null}
          onChange={({ currentTarget }) => {
            change({ text: currentTarget.value })
            setError(null)
          }}
        />
      </div>
      {error && (
        <p role="alert" className="text-bad text-small">
          {error}
        </p>
      )}
      {uncopied && (
        <div className="flex flex-col gap-1.5">
          <Label htmlFor={linksId}>{t('v2LibraryShareLinksByHand')}</Label>
          <Textarea
            id={linksId}
            readOnly
            rows={4}
            value={uncopied}
            onFocus={({ currentTarget }) => currentTarget.select()}
          />
        </div>
      )}
      <DialogFooter>
        <Button loading={isCopying} disabled={isInviting} onClick={() => void copyLinks()}>
          {t('v2LibraryShareCopyLinks')}
        </Button>
        <Button type="submit" variant="main" loading={isInviting} disabled={isCopying}>
          {t('v2LibraryShareInvite')}
        </Button>
      </DialogFooter>
    </form>
  )
}
