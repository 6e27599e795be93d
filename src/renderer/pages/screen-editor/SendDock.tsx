import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { ExportDialog } from '@renderer/components/recording/editor/ExportDialog'
import { DiscardRecordingDialog } from '@renderer/components/recording/screen/DiscardRecordingDialog'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { commonWords, listNames, slot, useT, withElementAfter, withNodes } from '@renderer/lib/i18n'
import { readyModelIds, useModelStates } from '@renderer/lib/local-mode/model-states'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { type EditedSession, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useDesktopSetting } from '@renderer/lib/settings'
import { retryUpload } from '@renderer/lib/upload/coordinator/retry'
import { localIdOf } from '@shared/recordings/ids'
import { SPEAKER_EMBEDDING_SETTING_KEY, speakerBundleIds } from '@shared/speakers/speaker-models'
import { Trash2 } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { Link } from 'react-router'
import type { EditorActionState } from './action-state'
import { EditorDock } from './EditorDock'
import { saveAllScreenshots, saveVideo } from './save-files'
import type { Sending } from './use-sending'
import { screenEditorWords } from './words'

interface SendDockProps {
  session: EditedSession
  sending: Sending
  /** What the person is doing. Shown unless the recording is on its way. */
  state: EditorActionState
  isTrimming: boolean
  isOpen: boolean
  onOpen(): void
  onClose(): void
  onSent(): void
  onLeave(): void
}

export function SendDock({ session, sending, state, isTrimming, isOpen, onOpen, onClose, ...props }: SendDockProps) {
  const { t } = useT(screenEditorWords)
  const common = useT(commonWords)
  const screenshotCount = useScreenRecordingStore(({ screenshots }) => screenshots.length)
  const { upload, transcribedAs, stopLocal, stopUpload, transcribeAgain } = sending
  const [isDiscarding, setDiscarding] = useState(false)
  const isUploaded = upload?.status === 'completed'
  const { onSent } = props
  useEffect(() => {
    if (isUploaded) onSent()
  }, [isUploaded, onSent])

  const { sessionId, duration } = session
  const isUnderWay = sending.state !== null && sending.state.kind !== 'failed'
  return (
    <EditorDock state={isTrimming ? state : (sending.state ?? state)}>
      {upload?.status === 'failed' && (
        <Button onClick={() => void retryUpload(upload.id)}>{common.t('tryAgain')}</Button>
      )}
      {transcribedAs && (
        <Button asChild>
          <Link to={recordingHref(localIdOf(transcribedAs))}>{t('screenActionOpen')}</Link>
        </Button>
      )}
      <IconButton
        label={t('screenActionDiscard')}
        disabled={isTrimming || sending.isBeingRead}
        onClick={() => setDiscarding(true)}
      >
        <Trash2 />
      </IconButton>
      <Button
        variant={isUnderWay || state.kind === 'trimming' ? 'soft' : 'main'}
        disabled={isTrimming}
        onClick={onOpen}
      >
        {t('screenActionSend')}
      </Button>

      <ExportDialog
        isOpen={isOpen}
        sessionId={sessionId}
        duration={duration}
        screenshotCount={screenshotCount}
        onSaveLocally={() => saveVideo(sessionId)}
        onSaveAllScreenshots={() => saveAllScreenshots(sessionId)}
        onUpload={sending.send}
        onClose={onClose}
        sendLabel={sending.engine === 'local' ? t('screenSendHereButton') : undefined}
      >
        <SendTo engine={sending.engine} onPick={sending.setEngine} />
      </ExportDialog>
      <ConfirmDialog
        open={stopLocal.isOpen}
        onOpenChange={() => stopLocal.answer(false)}
        title={t('screenSendStopLocal')}
        description={t('screenSendStopLocalBody')}
        confirmText={t('screenSendStopLocalConfirm')}
        onConfirm={() => stopLocal.answer(true)}
      />
      <ConfirmDialog
        open={stopUpload.isOpen}
        onOpenChange={() => stopUpload.answer(false)}
        title={t('screenSendStopUpload')}
        description={t('screenSendStopUploadBody')}
        confirmText={t('screenSendStopUploadConfirm')}
        onConfirm={() => stopUpload.answer(true)}
      />
      <ConfirmDialog
        open={transcribeAgain.isOpen}
        onOpenChange={() => transcribeAgain.answer(false)}
        title={t('screenSendAgain')}
        description={t('screenSendAgainBody')}
        confirmText={t('screenSendAgainConfirm')}
        onConfirm={() => transcribeAgain.answer(true)}
      />
      <DiscardRecordingDialog
        session={session}
        description={sending.isTranscribed ? t('screenDiscardHere') : undefined}
        open={isDiscarding}
        onOpenChange={setDiscarding}
        onDiscarded={props.onLeave}
      />
      <OfflineSetupModal open={sending.isSetupOpen} onOpenChange={sending.setSetupOpen} />
    </EditorDock>
  )
}

interface SendToProps {
  engine: StartEngine
  /** Null where there is only the cloud. */
  onPick: ((engine: StartEngine) => void) | null
}

/** Who transcribes the recording. It was chosen as the recording began, and can be changed until it is sent. */
function SendTo({ engine, onPick }: SendToProps) {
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
        {withElementAfter(
          t(engine === 'cloud' ? 'screenSendCloudBody' : 'screenSendHereBody'),
          engine === 'local' && <MissingSpeakerModels />,
        )}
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
