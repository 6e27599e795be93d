import { Button } from '@renderer/components/ui/Button'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Switch } from '@renderer/components/ui/Switch'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useRecentPress } from '@renderer/components/ui/use-recent-press'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { setTranscriptLinkSharing, transcriptSharingKey } from '@renderer/lib/sharing/requests'
import type { LinkReply, SharingState } from '@shared/cloud/sharing'
import { errorMessage } from '@shared/errors'
import { useQueryClient } from '@tanstack/react-query'
import { Check, Link } from 'lucide-react'
import { useId } from 'react'
import { shareWords } from './words'

type AccessMode = 'restricted' | 'anyone'

/** `sharing` is what the service said: a guess would open or close a link that others use. */
export function LinkAccess({ transcriptId, sharing }: { transcriptId: string; sharing: SharingState }) {
  const { t } = useT(shareWords)
  const titleId = useId()
  const queries = useQueryClient()
  const [isCopied, markCopied] = useRecentPress()
  const { link_enabled: isOn, link_require_auth: requiresAuth, link_url: url } = sharing
  const mode: AccessMode = requiresAuth ? 'restricted' : 'anyone'

  const [switchLink, isSwitching] = useBusyAction(async (enabled: boolean, access: AccessMode, isForCopy = false) => {
    try {
      const reply = await setTranscriptLinkSharing(transcriptId, enabled, access === 'restricted')
      if (!isForCopy) announce(reply)
      await queries.invalidateQueries({ queryKey: transcriptSharingKey(transcriptId) })
      return reply
    } catch (error) {
      notify('error', t('shareModalLinkUpdateFailed'), { body: errorMessage(error) })
      return null
    }
  })

  function announce({ link_enabled, link_url }: LinkReply) {
    if (!link_enabled) notify('success', t('shareModalLinkDisabled'), { body: t('shareModalLinkDisabledDescription') })
    else if (link_url) notify('success', t('shareModalLinkEnabled'), { body: t('shareModalLinkEnabledDescription') })
  }

  const [copy, isCopying] = useBusyAction(async () => {
    const address = url ?? (await switchLink(true, 'restricted', true))?.link_url
    if (!address) return
    try {
      await navigator.clipboard.writeText(address)
      markCopied()
      notify('success', t('shareModalLinkCopied'))
    } catch (error) {
      console.warn('[Share] the link was not copied:', error)
      notify('error', t('shareModalCopyFailed'))
    }
  })

  return (
    <section aria-labelledby={titleId} className="flex flex-col gap-3 rounded-row p-3.5 inset-ring inset-ring-line2">
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <h3 id={titleId} className="font-label">
            {t('shareModalLink')}
          </h3>
          <p className="text-pretty text-small text-tx2">
            {t(!isOn ? 'shareModalLinkOff' : requiresAuth ? 'shareModalLinkRestricted' : 'shareModalLinkAnyone')}
          </p>
        </div>
        <Switch
          aria-labelledby={titleId}
          checked={isOn}
          disabled={isSwitching}
          onCheckedChange={(enabled) => switchLink(enabled, mode)}
        />
      </div>
      <div className="flex flex-wrap items-center justify-between gap-2">
        {isOn && (
          <SegmentedControl
            aria-label={t('shareModalAccess')}
            value={mode}
            disabled={isSwitching}
            onValueChange={(access) => switchLink(true, access)}
          >
            <Segment value="restricted">{t('shareModalRestricted')}</Segment>
            <Segment value="anyone">{t('shareModalAnyone')}</Segment>
          </SegmentedControl>
        )}
        <Button size="sm" loading={isCopying} onClick={copy} className="ms-auto">
          {isCopied ? <Check className="size-3.5 text-ok" /> : <Link className="size-3.5" />}
          {t(isCopied ? 'shareModalCopied' : 'shareModalCopyLink')}
        </Button>
      </div>
    </section>
  )
}
