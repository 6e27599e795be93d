import { slot, useT, withNodes } from '@renderer/lib/i18n'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import { useId, useState } from 'react'
import { ServerRecoveryForm } from './ServerRecoveryForm'
import { INLINE_LINK_CLASSES, SupportLink } from './SupportLink'
import { recoverWords } from './words'

export function ServerRecoveryFooter({ rows }: { rows: Recoverable[] }) {
  const { t } = useT(recoverWords)
  const [isOpen, setOpen] = useState(false)
  const formId = useId()
  const sentence = t('recoverFooterBody', { pasteLink: slot('pasteLink'), supportLink: slot('supportLink') })
  return (
    <footer className="mt-2 flex flex-col gap-3 text-small text-tx2">
      <p>
        {withNodes(sentence, {
          pasteLink: (
            <button
              type="button"
              aria-expanded={isOpen}
              aria-controls={formId}
              className={INLINE_LINK_CLASSES}
              onClick={() => setOpen(!isOpen)}
            >
              {t(isOpen ? 'recoverHide' : 'recoverPasteSessionId')}
            </button>
          ),
          supportLink: (
            <SupportLink sessionIds={rows.map(({ sessionId }) => sessionId)}>{t('recoverContactSupport')}</SupportLink>
          ),
        })}
      </p>
      <div id={formId}>{isOpen && <ServerRecoveryForm rows={rows} />}</div>
    </footer>
  )
}
