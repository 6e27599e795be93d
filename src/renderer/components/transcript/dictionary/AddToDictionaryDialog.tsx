/*
 * Asks how a wrongly heard word is written, adds it to the dictionary and, where the caller passes
 * `fix`, corrects the transcript first. Saving runs in a fixed order: the correction reports
 * whether it added the term itself, and this result goes on to `addTermAndTell`, which words its
 * message by it. The dialog closes after saving only when the dictionary could be asked.
 */
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { commonWords, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { CorrectedWords } from '@renderer/lib/reader/word-corrections'
import { cleanTerm, DEFAULT_VOCABULARY_LIMITS } from '@shared/text/vocabulary-terms'
import { type FormEvent, useId, useState } from 'react'
import { addTermAndTell } from './add-term'
import { dictionaryWords } from './words'

interface AddToDictionaryDialogProps {
  /** The words as they were heard. */
  heard: string
  /** Corrects the transcript that holds them, in the same step. */
  fix?(term: string): Promise<CorrectedWords>
  /**
   * Called when the person closes the dialog and after a successful save.
   */
  onClose(): void
}

export function AddToDictionaryDialog({ heard, fix, onClose }: AddToDictionaryDialogProps) {
  const { t } = useT(dictionaryWords)
  const common = useT(commonWords)
  const id = useId()
  const [typed, setTyped] = useState(heard)
  // Counts only where `fix` is given, as the checkbox is not drawn otherwise.
  const [fixesToo, setFixesToo] = useState(true)
  // Cleaned on each render, so the button is disabled as soon as nothing is left of the typed
  // text.
  const term = cleanTerm(typed)

  const [save, isBusy] = useBusyAction(async () => {
    // With "Jon" heard and "John" typed the transcript is corrected. With "Jon" left as it is
    // there is nothing to replace, and only the dictionary is asked.
    const isAddedByFix = fix && fixesToo && term !== heard ? await correct(fix(term)) : false
    // On false the dialog stays open with the typed text, so that it can be tried again.
    if (await addTermAndTell(term, { isAddedByFix })) onClose()
  })

  // Catches its own errors, so a failed correction is told but does not keep the term out of the
  // dictionary. False then means that a term found there was there before.
  async function correct(fixing: Promise<CorrectedWords>): Promise<boolean> {
    try {
      const { replacements, glossary, undo } = await fixing
      // No match is no message: only the dictionary's answer is shown then.
      if (replacements > 0) notify('success', t('v2FixDone', { count: replacements }), { action: undo })
      return glossary?.action === 'added'
    } catch (error) {
      console.warn('[add-to-dictionary] transcript fix failed:', error)
      notify('error', t('v2FixFailed'))
      return false
    }
  }

  function submit(event: FormEvent) {
    // Keeps the browser from sending the form and loading a page.
    event.preventDefault()
    if (term && heard) void save()
  }

  // While saving is under way, requests to close are ignored.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && !isBusy && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('v2DictAdd')}</DialogTitle>
          <DialogDescription>{t('v2DictHint')}</DialogDescription>
        </DialogHeader>
        <form onSubmit={submit} className="flex flex-col gap-4">
          <div className="flex flex-col gap-1.5">
            <Label htmlFor={`${id}-term`}>{t('v2DictCorrect')}</Label>
            <Input
              id={`${id}-term`}
              dir="auto"
              value={typed}
              maxLength={DEFAULT_VOCABULARY_LIMITS.maxTermChars}
              onFocus={({ target }) => target.select()}
              onChange={({ target }) => setTyped(target.value)}
            />
            <p dir="auto" className="wrap-anywhere text-small text-tx2">
              {t('v2DictHeard', { text: heard })}
            </p>
          </div>
          {fix && (
            <div className="flex items-center gap-2.5">
              <Checkbox
                id={`${id}-fix`}
                checked={fixesToo}
                onCheckedChange={(isChecked) => setFixesToo(isChecked === true)}
              />
              <Label htmlFor={`${id}-fix`} className="text-ui">
                {t('v2DictFixToo')}
              </Label>
            </div>
          )}
          <DialogFooter>
            <DialogClose asChild>
              <Button disabled={isBusy}>{common.t('cancel')}</Button>
            </DialogClose>
            <Button type="submit" variant="main" loading={isBusy} disabled={!term}>
              {t('v2DictSave')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
