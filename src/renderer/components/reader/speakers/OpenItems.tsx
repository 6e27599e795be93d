import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useRef, useState } from 'react'
import { ActionItemRow } from '../summary/ActionItemRow'
import { useActionItems } from '../summary/use-action-items'
import { useSteadyFocus } from '../summary/use-steady-focus'
import { ShowAllButton } from './ShowAllButton'
import { speakerColumnWords } from './words'

const OPEN_ITEMS_SHOWN = 5

/** What is still to do, beside the words. */
export function OpenItems({ recording }: { recording: OpenRecording }) {
  const { t } = useT(speakerColumnWords)
  const [showsAll, setShowsAll] = useState(false)
  const actions = useActionItems(recording)
  const section = useRef<HTMLElement>(null)
  const steadyFocus = useSteadyFocus(section)
  const { actionItems, speakers } = recording.detail
  const open = actionItems.filter(({ done }) => !done)
  if (actionItems.length === 0) return null

  return (
    <section ref={section} aria-label={t('v2ReaderOpenItems')} className="flex flex-col gap-3" {...steadyFocus}>
      <h2 className="font-strong">{t('v2ReaderOpenItems')}</h2>
      {open.length === 0 ? (
        <p className="text-tx2">{t('v2ReaderNoOpenItems')}</p>
      ) : (
        <ul className="flex flex-col gap-3">
          {open.slice(0, showsAll ? undefined : OPEN_ITEMS_SHOWN).map((item) => (
            <ActionItemRow key={item.key} item={item} actions={actions} voices={speakers} compact />
          ))}
        </ul>
      )}
      {open.length > OPEN_ITEMS_SHOWN && (
        <ShowAllButton showsAll={showsAll} count={open.length} onChange={setShowsAll} />
      )}
    </section>
  )
}
