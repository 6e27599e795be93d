import { cn } from '@renderer/components/ui/cn'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { listNames, useT } from '@renderer/lib/i18n'
import { answerLearnedTerm, isLearnedTerm, useAccountVocabulary } from '@renderer/lib/vocabulary/account-vocabulary'
import { useTermPacks } from '@renderer/lib/vocabulary/term-packs'
import { termPackMeter } from '@renderer/lib/vocabulary/word-budget'
import type { TermPackBudget } from '@shared/cloud/term-packs'
import { termKey } from '@shared/text/vocabulary-terms'
import { useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { CustomVocabularyCard } from './CustomVocabularyCard'
import { TermChips } from './TermChips'
import { TermPacksCard } from './TermPacksCard'
import { termPackWords, vocabularyWords } from './words'

export function DictionaryTab() {
  const { overview } = useTermPacks()
  return (
    <SettingsCards
      cards={{
        wordBudget: overview?.available && <TermPacksMeter budget={overview.budget} />,
        customVocabulary: <CustomVocabularyCard variant="own" />,
        learnedTerms: <LearnedTermsCard alsoInPack={overview?.alsoInPack ?? []} />,
        termPacks: <TermPacksCard />,
      }}
    />
  )
}

/** In the order in which the budget is filled. */
const SOURCES = [
  ['own', 'meterOwn', 'bg-tx2'],
  ['learned', 'meterLearned', 'bg-ai'],
  ['shared', 'meterShared', 'bg-tx3'],
  ['packs', 'meterPacks', 'bg-tx3/60'],
] as const

/** How many words one recording listens for, and whose they are. */
function TermPacksMeter({ budget }: { budget: TermPackBudget }) {
  const { t } = useT(termPackWords)
  const meter = termPackMeter(budget)
  const shown = SOURCES.filter(([source]) => meter[source] > 0)
  const labels = shown.map(([source, label]) => t(label, { count: meter[source] }))
  const { waiting, waitingSample, waitingMore, liveKeytermsMax } = meter
  const waitingWords = [...waitingSample, ...(waitingMore > 0 ? [t('meterWaitingMore', { count: waitingMore })] : [])]
  return (
    <SettingsCard
      title={t('meterTitle', { count: meter.used })}
      control={<span className="text-small text-tx3">{t('meterCapacity', { count: meter.capacity })}</span>}
    >
      <div className="flex flex-col gap-3">
        <div
          role="img"
          aria-label={listNames([...labels, t('meterFree', { count: meter.free })])}
          className="flex h-2.5 gap-0.5 overflow-hidden rounded-mark bg-muted"
        >
          {shown.map(([source, , color]) => (
            <div
              key={source}
              className={cn('min-w-0.5 rounded-mark', color)}
              style={{ width: `${meter.percent[source]}%` }}
            />
          ))}
        </div>
        {shown.length > 0 && (
          <ul className="flex flex-wrap gap-x-5 gap-y-1 text-small text-tx2">
            {shown.map(([source, , color], index) => (
              <li key={source} className="flex items-center gap-2">
                <span className={cn('size-2 rounded-mark', color)} />
                {labels[index]}
              </li>
            ))}
          </ul>
        )}
        {waiting > 0 && (
          <p className="wrap-anywhere text-small text-tx2">
            {t('meterWaiting', { count: waiting, words: listNames(waitingWords) })}
          </p>
        )}
        {liveKeytermsMax > 0 && <p className="text-small text-tx2">{t('meterLive', { count: liveKeytermsMax })}</p>}
      </div>
    </SettingsCard>
  )
}

/** What the service added by itself, after the same correction in several transcripts. */
function LearnedTermsCard({ alsoInPack }: { alsoInPack: readonly string[] }) {
  const { t } = useT(vocabularyWords)
  const { data: vocabulary } = useAccountVocabulary()
  const [failedTerm, setFailedTerm] = useState<string>()
  if (!vocabulary) return null

  async function remove(term: string) {
    setFailedTerm(undefined)
    try {
      await answerLearnedTerm(term, 'undo')
    } catch (error) {
      console.warn('[vocabulary] learned term not removed:', error)
      setFailedTerm(term)
    }
  }

  return (
    <SettingsCard title={t('settingsLearnedTitle')} note={t('settingsLearnedNote')}>
      <TermChips
        terms={vocabulary.terms.filter((term) => isLearnedTerm(vocabulary, term))}
        isLearned={() => true}
        noteOf={(term) => (alsoInPack.includes(termKey(term)) ? t('settingsLearnedInPack') : undefined)}
        onRemove={remove}
      />
      {failedTerm && <NotificationBanner intent="error" title={t('settingsLearnedFailed', { term: failedTerm })} />}
    </SettingsCard>
  )
}
