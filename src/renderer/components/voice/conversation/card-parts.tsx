/** The card is read by a stranger across the table, so its words and buttons are larger than elsewhere. */

import { Button } from '@renderer/components/ui/Button'
import { DialogDescription, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import { type FormEvent, type ReactNode, useState } from 'react'
import { conversationWords } from './words'

/** Stays while the step changes, so that a screen reader tells each new one. */
export function Heading({ title, body }: { title: string; body?: string }) {
  return (
    <div role="status" className="flex flex-col gap-2">
      <DialogTitle className="text-balance text-title">{title}</DialogTitle>
      <DialogDescription className="text-lead empty:hidden">{body}</DialogDescription>
    </div>
  )
}

/** They stay in sight where the card has to scroll, as it does above captions: nobody should have to look for the no. */
export function CardButtons({ children }: { children: ReactNode }) {
  return (
    <div className="sticky -bottom-8 -mt-3 -mb-8 flex flex-wrap justify-end gap-3 bg-pop pt-3 pb-8 *:text-read max-sm:-bottom-6 max-sm:-mb-6 max-sm:pb-6">
      {children}
    </div>
  )
}

export function DoneButton({ onClick }: { onClick(): void }) {
  const { t } = useT(conversationWords)
  return (
    <Button size="lg" variant="main" ref={takeLostFocus} onClick={onClick}>
      {t('voiceDone')}
    </Button>
  )
}

export function NameForm({ onName }: { onName(name: string): void }) {
  const { t } = useT(conversationWords)
  const [name, setName] = useState('')
  function submit(event: FormEvent): void {
    event.preventDefault()
    if (name.trim()) onName(name.trim())
  }
  return (
    <form className="flex flex-col gap-6" onSubmit={submit}>
      <Input
        ref={takeLostFocus}
        dir="auto"
        aria-label={t('metInPersonTheirName')}
        placeholder={t('metInPersonTheirName')}
        maxLength={80}
        value={name}
        onChange={(event) => setName(event.target.value)}
        className="h-12 text-lead"
      />
      <CardButtons>
        <Button type="submit" size="lg" variant="main" disabled={!name.trim()}>
          {t('voiceContinue')}
        </Button>
      </CardButtons>
    </form>
  )
}
