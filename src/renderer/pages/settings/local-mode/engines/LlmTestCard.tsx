/*
 * Lets the user try the local language model with one click. With a model ready, the first one is
 * run through the desktop bridge, and its text is shown while it is being written and then
 * replaced by the final reply with the time it took. Without one, the card offers to install the
 * recommended model through the shared setup store.
 */
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { inOwnLanguage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { readyLocalLlmIds } from '@renderer/lib/local-mode/language-models'
import { formatModelDisplayName } from '@renderer/lib/local-mode/model-names'
import { useModelStates } from '@renderer/lib/local-mode/model-states'
import { followLocalLlmText, newLocalLlmJobId } from '@renderer/lib/local-mode/on-device-ai'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { useState } from 'react'
import { SettingsCard } from '../../SettingsCard'
import { SetupOutcome } from './SetupOutcome'
import { runSetupAction, useSetupStore } from './setup-action'
import { engineWords } from './words'

export function LlmTestCard() {
  const { states, loaded } = useModelStates()
  const [modelId] = readyLocalLlmIds(states)
  if (modelId) return <LlmTest modelId={modelId} />
  // Nothing is rendered until the model states have loaded, so the offer to install does not flash
  // up for someone who already has a model.
  return loaded && <NoModel />
}

function NoModel() {
  const { t } = useT(engineWords)
  const { running } = useSetupStore()
  // One constant for the button, the action and the outcome, so the three cannot drift apart.
  const kind = 'install-recommended-model'
  return (
    <SettingsCard
      title={t('localTabLlmTestTitle')}
      note={t('localTabLlmMissing')}
      control={
        <Button loading={running === kind} disabled={running !== null} onClick={() => runSetupAction({ kind })}>
          {t('localTabLlmGet')}
        </Button>
      }
    >
      <SetupOutcome kinds={[kind]} />
    </SettingsCard>
  )
}

function LlmTest({ modelId }: { modelId: string }) {
  const { t } = useT(engineWords)
  // Zero seconds means that no final time is known, and the time is then left out.
  const [written, setWritten] = useState({ text: '', seconds: 0 })
  const [error, setError] = useState<string | null>(null)

  const [runLlmTest, isBusy] = useBusyAction(async () => {
    setWritten({ text: '', seconds: 0 })
    setError(null)
    const jobId = newLocalLlmJobId()
    // Following starts before the call, so that text written early is not missed. Each update
    // replaces the text shown, so the callback has to be given the whole text so far.
    const stopFollowing = followLocalLlmText(jobId, (text) => setWritten({ text, seconds: 0 }))
    try {
      const reply = await desktop.offline.transcribe.llmTest(modelId, jobId)
      // Rounds to tenths of a second: 3460 ms is 34.6 tenths, rounded to 35, shown as 3.5.
      // Anything under 50 ms becomes 0 and shows no time.
      if (reply.ok) setWritten({ text: reply.text, seconds: Math.round(reply.elapsedMs / (SECOND / 10)) / 10 })
      else setError(inOwnLanguage(reply.error))
    } catch (failure) {
      setError(
        isUnserved(failure)
          ? t('localTabBridgeMissing')
          : t('localTabLlmTestFailed', { detail: errorMessage(failure) }),
      )
    } finally {
      // Runs on success, refusal and rejection alike, so no subscription is left behind for a
      // finished job.
      stopFollowing()
    }
  })

  return (
    <SettingsCard
      title={t('localTabLlmTestTitle')}
      note={t('localTabLlmTestNote', { name: formatModelDisplayName(modelId) })}
      control={
        <Button loading={isBusy} onClick={runLlmTest}>
          {t('localTabLlmTest')}
        </Button>
      }
    >
      {(written.text || error) && (
        <div data-llm-test={error ? 'error' : 'text'} aria-live="polite" className="rounded-row bg-muted p-4">
          {error ? (
            <p className="wrap-anywhere text-bad">{error}</p>
          ) : (
            <p className="wrap-anywhere select-text whitespace-pre-line">
              {written.text}{' '}
              {written.seconds > 0 && (
                <span className="text-small text-tx3 tabular-nums">
                  ({t('localTabSecondsShort', { seconds: written.seconds })})
                </span>
              )}
            </p>
          )}
        </div>
      )}
    </SettingsCard>
  )
}
