/*
 * Draws the empty state for a recovery page with no recordings to offer. It joins the body, the
 * hint and a support sentence, and puts a real link where that sentence has its slot. The link
 * gets an empty id list, as no recording is concerned.
 */
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { LifeBuoy } from 'lucide-react'
import { SupportLink } from './SupportLink'
import { recoverWords } from './words'

export function NothingToRecover() {
  const { t } = useT(recoverWords)
  return (
    <EmptyState
      className="pt-[12vh] *:first:text-ok/35"
      title={
        <span className="inline-flex items-center gap-2">
          <LifeBuoy className="size-5 shrink-0 text-ok" />
          {t('recoverEmptyTitle')}
        </span>
      }
      description={
        <>
          {t('recoverEmptyBody')} {t('recoverEmptyHint')}{' '}
          {withNodes(t('recoverSupportPageHint', { supportLink: slot('supportLink') }), {
            supportLink: <SupportLink sessionIds={[]}>{t('recoverSupportPage')}</SupportLink>,
          })}
        </>
      }
    />
  )
}
