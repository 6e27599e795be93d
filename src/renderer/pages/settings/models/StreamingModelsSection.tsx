import { Switch } from '@renderer/components/ui/Switch'
import { useT } from '@renderer/lib/i18n'
import { SettingsCard } from '../SettingsCard'
import { setStreamingModelsShown, useStreamingModelAccess } from './live-model'
import { ModelOptionCard } from './ModelOptionCard'
import type { LocalModelOption } from './option'
import { modelWords } from './words'

const MODELS_PAGE = 'https://huggingface.co/Banafo/Kroko-ASR'

/** Draws nothing for people who are not staff. */
export function StreamingModelsSection({ options }: { options: LocalModelOption[] }) {
  const { t } = useT(modelWords)
  const { isStaff, streamingAllowed } = useStreamingModelAccess()
  if (!isStaff || options.length === 0) return null
  const title = t('localStreamingTitle')
  return (
    <SettingsCard
      title={title}
      note={t('localStreamingNote')}
      control={<Switch aria-label={title} checked={streamingAllowed} onCheckedChange={setStreamingModelsShown} />}
    >
      {streamingAllowed && (
        <div className="@container/models">
          <ul className="*:border-t">
            {options.map((option) => (
              <ModelOptionCard key={option.id} option={option} />
            ))}
          </ul>
          <p className="border-t pt-3 text-small text-tx3">
            {t('localStreamingCredit')}{' '}
            <a
              href={MODELS_PAGE}
              target="_blank"
              rel="noreferrer"
              className="rounded-mark text-acctx underline-offset-3 hover:underline"
            >
              {t('localStreamingLink')}
            </a>
          </p>
        </div>
      )}
    </SettingsCard>
  )
}
