import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { Button } from '@renderer/components/ui/Button'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { listNames, slot, useT, withNodes } from '@renderer/lib/i18n'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { useDesktopSetting } from '@renderer/lib/settings'
import { SPEAKER_EMBEDDING_SETTING_KEY, speakerBundleIds } from '@shared/speakers/speaker-models'
import { useId } from 'react'
import { Link } from 'react-router'
import { screenEditorWords } from './words'

interface SendToProps {
  engine: StartEngine
  /** Null where there is only the cloud. */
  onPick: ((engine: StartEngine) => void) | null
}

/** Who transcribes the recording. It was chosen as the recording began, and can be changed until it is sent. */
export function SendTo({ engine, onPick }: SendToProps) {
  const { t } = useT(screenEditorWords)
  const titleId = useId()
  return (
    <section className="flex flex-col gap-2.5">
      <h3 id={titleId} className="font-label">
        {t('screenSendWhere')}
      </h3>
      {onPick && (
        <SegmentedControl aria-labelledby={titleId} value={engine} onValueChange={onPick} className="self-start">
          <Segment value="cloud">{t('screenSendCloud')}</Segment>
          <Segment value="local">{t('screenSendHere')}</Segment>
        </SegmentedControl>
      )}
      <p className="text-small text-tx2">
        {t(engine === 'cloud' ? 'screenSendCloudBody' : 'screenSendHereBody')}{' '}
        {engine === 'local' && <MissingSpeakerModels />}
      </p>
      {engine === 'local' && <WhatLeaves start="screen" engine="local" />}
    </section>
  )
}

function MissingSpeakerModels() {
  const { t } = useT(screenEditorWords)
  const { states, loaded } = useModelStates()
  const setting = useDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY)
  const readyIds = readyModelIds(states)
  const models = speakerBundleIds({ setting, isReady: (id) => readyIds.includes(id) })
  if (!loaded || models.every((id) => readyIds.includes(id))) return null
  return withNodes(t('txEditorDiarizationHint', { models: slot('models') }), {
    models: (
      <Button asChild variant="link" size="sm" className="inline whitespace-normal">
        <Link to="/settings?section=models">
          <bdi>{listNames(models)}</bdi>
        </Link>
      </Button>
    ),
  })
}
