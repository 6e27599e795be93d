import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useVoicePurpose } from '@renderer/lib/voice/purpose'
import { useOwnerFirstName, useVoiceProfiles } from '@renderer/lib/voice/queries'
import { askForVoice } from '@renderer/lib/voice/requests'
import type { VoiceAskReason } from '@shared/cloud/voices'
import { MetInPersonDialog } from './MetInPersonDialog'
import { SaveAsMyVoiceDialog } from './SaveAsMyVoiceDialog'
import { WhosHereDialog } from './WhosHereDialog'
import { conversationWords } from './words'

/** `label` is the letter under which the user speaks. */
export type VoiceCard =
  { name: 'met-in-person' } | { name: 'whos-here'; isSomebodyElse?: boolean } | { name: 'save-as-mine'; label: string }

interface VoiceCardsProps {
  /** The one that is open. */
  card: VoiceCard | null
  /** Nobody in the conversation is known to be the user. */
  askOwner: boolean
  /** Somebody may be far away, and not see the card. */
  isOnCall: boolean
  onCardChange(card: VoiceCard | null): void
  /** The user has saved the voice with this letter as their own. */
  onOwnVoice?(label: string): void
}

/** The cards with which a running conversation learns its voices. Loaded when the first one is opened. */
export default function VoiceCards({ card, askOwner, isOnCall, onCardChange, onOwnVoice }: VoiceCardsProps) {
  const ownerName = useOwnerFirstName()
  const { data: profiles, isPending } = useVoiceProfiles()
  const canSendLink = profiles?.askEnabled === true
  const reason = useVoicePurpose().state?.purpose === 'captions' ? 'captions' : 'general'
  const onSendLink = canSendLink ? (name: string) => void makeLink(name, reason) : undefined
  const close = (isOpen: boolean) => isOpen || onCardChange(null)
  return (
    <>
      <MetInPersonDialog
        // Only a user who is known to have no name can ask nobody.
        open={card?.name === 'met-in-person' && (ownerName !== null || !isPending)}
        onOpenChange={close}
        requesterName={ownerName}
        callActions={isOnCall ? { onSendLink } : undefined}
        onJustForToday={() => onCardChange({ name: 'whos-here', isSomebodyElse: true })}
      />
      <WhosHereDialog
        open={card?.name === 'whos-here'}
        onOpenChange={close}
        askOwner={askOwner && !(card?.name === 'whos-here' && card.isSomebodyElse)}
        ownerName={ownerName}
      />
      <SaveAsMyVoiceDialog
        open={card?.name === 'save-as-mine'}
        onOpenChange={close}
        label={card?.name === 'save-as-mine' ? card.label : undefined}
        onSaved={() => card?.name === 'save-as-mine' && onOwnVoice?.(card.label)}
      />
    </>
  )
}

/** With the link, the person records their voice alone, whenever they like. */
async function makeLink(name: string, reason: VoiceAskReason): Promise<void> {
  const { t } = getT(conversationWords)
  try {
    const { shareText } = await askForVoice({ name, reason, send: 'link' })
    notify('success', t('metInPersonLinkReady', { name }), {
      duration: Number.POSITIVE_INFINITY,
      // Only a click may write to the clipboard for sure.
      action: { label: t('metInPersonLinkCopy'), onClick: () => void navigator.clipboard.writeText(shareText) },
    })
  } catch (error) {
    console.warn('[MetInPerson] no link:', error)
    notify('error', t('metInPersonLinkFailed', { name }))
  }
}
