/*
 * Puts the card for somebody met in person into a dialog and first settles what has to be known
 * before anybody is asked. Without the user's name the dialog closes itself again. `Card` then
 * wants a chosen purpose and a status that allows asking, and only with both does it show
 * `AskInPerson`. If the voice turns out to be the user's own, this dialog closes and
 * SaveAsMyVoiceDialog goes on with the recorded sample.
 */
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@renderer/components/ui/Dialog'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { useVoicePurpose } from '@renderer/lib/voice/purpose'
import type { VoiceClip } from '@renderer/lib/voice/sample'
import type { VoicePurpose } from '@shared/cloud/account'
import { useEffect, useEffectEvent, useState } from 'react'
import { VoicePurposeChoice } from '../VoicePurposeChoice'
import { voiceWords } from '../words'
import { AskInPerson, type AskInPersonProps } from './AskInPerson'
import { CardButtons, Heading } from './card-parts'
import { useInPersonStatus } from './in-person-enabled'
import { SaveAsMyVoiceDialog } from './SaveAsMyVoiceDialog'
import { conversationWords } from './words'

/**
 * Left out are the props that the dialog fills in itself. `requesterName` is declared anew because
 * it may be null here, while the card insists on a string.
 */
interface MetInPersonDialogProps
  extends Omit<AskInPersonProps, 'requesterName' | 'status' | 'purpose' | 'onOwnVoice' | 'onClose'> {
  open: boolean
  onOpenChange(open: boolean): void
  /** The user's first name. Without one nobody is asked: a stranger has to know for whom they say yes. */
  requesterName: string | null
}

/** Asks somebody at the table, or on the call, whether Quorvel may remember their voice. They read it themselves. */
export function MetInPersonDialog({ open, onOpenChange, requesterName, ...props }: MetInPersonDialogProps) {
  // An effect event sees the latest callbacks without being a dependency of the effect. Callbacks
  // that are new on each render would otherwise set it off again.
  const leaveUnnamed = useEffectEvent(() => {
    onOpenChange(false)
    props.onJustForToday?.()
  })
  const isUnnamed = open && requesterName === null
  // Opening without a name counts as choosing to name the speaker just for today. It happens in an
  // effect, since the parent's state must not be changed while rendering.
  useEffect(() => {
    if (isUnnamed) leaveUnnamed()
  }, [isUnnamed])
  // Kept out here because the sample has to outlive the card, which goes away with its dialog.
  const [ownVoice, setOwnVoice] = useState<VoiceClip | null>(null)
  if (requesterName === null) return null
  return (
    <>
      <Dialog open={open} onOpenChange={onOpenChange}>
        <DialogContent className="max-w-150 gap-6 p-8 max-sm:p-6" onOpenAutoFocus={focusWhole}>
          <Card
            {...props}
            requesterName={requesterName}
            onOwnVoice={(sample) => {
              // The card closes in the same go, so that the two dialogs do not stand open
              // together.
              onOpenChange(false)
              setOwnVoice(sample)
            }}
            onClose={() => onOpenChange(false)}
          />
        </DialogContent>
      </Dialog>
      {ownVoice && <SaveAsMyVoiceDialog open given={ownVoice} onOpenChange={() => setOwnVoice(null)} />}
    </>
  )
}

/** Nobody has chosen anything yet, and a stray key must not answer for them. */
function focusWhole(event: Event): void {
  // Keeps the dialog from moving the focus to its first control. The focus goes to the content as
  // a whole, so the keyboard still stays inside the dialog.
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
}

function Card(props: Omit<AskInPersonProps, 'status' | 'purpose'>) {
  const { t } = useT(conversationWords)
  const purpose = useVoicePurpose()
  const { status, checkAgain } = useInPersonStatus()
  // Comes before the look at the status, so the user can answer while that is still loading. The
  // comparison with `false` matters: a purpose that has not loaded yet is undefined and belongs to
  // the spinner below.
  if (purpose.state?.chosen === false) return <PurposeQuestion onChoose={purpose.choose} />
  // The title is there while loading too, because a dialog needs a name for screen readers.
  if (!purpose.state || !status) {
    return (
      <>
        <DialogTitle>{t('metInPersonTitle')}</DialogTitle>
        <Spinner className="mx-auto size-6" />
      </>
    )
  }
  if (status.enabled && status.cardV2) return <AskInPerson {...props} status={status} purpose={purpose.state.purpose} />
  // `checked` tells two cases apart. If it is true, the answer is known and asking is not
  // possible, so only naming for today is offered. If it is false, the status could not be found
  // out, and checking again is offered as well.
  return (
    <>
      <Heading title={t('metInPersonTitle')} body={t(status.checked ? 'metInPersonOff' : 'metInPersonUnreachable')} />
      <CardButtons>
        {props.onJustForToday && (
          <Button size="lg" onClick={props.onJustForToday}>
            {t('metInPersonJustToday')}
          </Button>
        )}
        {!status.checked && (
          <Button size="lg" variant="main" onClick={checkAgain}>
            {t('voiceAgain')}
          </Button>
        )}
      </CardButtons>
    </>
  )
}

/** For the user, before the card is turned to anybody. */
function PurposeQuestion({ onChoose }: { onChoose(purpose: VoicePurpose): Promise<unknown> }) {
  // No `value` is passed, so nothing is picked beforehand, and there is no button to confirm: once
  // the purpose counts as chosen, `Card` moves on by itself.
  const { t } = useT(voiceWords)
  const card = useT(conversationWords)
  return (
    <>
      <DialogTitle>{t('purposeQuestion')}</DialogTitle>
      <DialogDescription>{card.t('metInPersonPurposeBody')}</DialogDescription>
      {/* One that cannot be stored still holds for as long as this window. */}
      <VoicePurposeChoice large onChange={(purpose) => void onChoose(purpose).catch(() => {})} />
    </>
  )
}
