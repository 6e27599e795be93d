/*
 * Records somebody reading a text aloud, lets them hear the result and hands it to `onSubmit`. The
 * phase kept by `useVoiceSampleRecorder` decides what is drawn: the text with one start and stop
 * button, the finished sample with its own buttons, or a problem below the text. The class of the
 * error that comes back from `onSubmit` matters: a VoiceSampleRejected clears the recording, any
 * other error keeps it, so that the same sample can be sent again. `refusedSample` builds both
 * kinds from the error of a failed save.
 */
import { Button } from '@renderer/components/ui/Button'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { canOpenMicSettings, openMicSettings } from '@renderer/lib/audio/microphone/access'
import { APIError } from '@renderer/lib/cloud/api-error'
import { formatDurationSec } from '@renderer/lib/dates'
import { launchValues } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage, getT, useT } from '@renderer/lib/i18n'
import { ownSampleErrorKey } from '@renderer/lib/voice/own-voice'
import { refreshVoices } from '@renderer/lib/voice/queries'
import { voiceEnrollProblem } from '@renderer/lib/voice/requests'
import { ownSampleWords } from '@renderer/lib/voice/words'
import { SHORTEST_VOICE_SAMPLE, VOICE_CONSENT_V3_VERSION } from '@shared/cloud/voices'
import { useEffect, useRef, useState } from 'react'
import { LevelBars } from './LevelBars'
import { PlaySampleButton, useSamplePlayer } from './sample-player'
import { useVoiceSampleRecorder, type VoiceRecorderProblem, type VoiceRecorderState } from './use-voice-sample-recorder'
import { voiceDesktopWords, voiceWords } from './words'

/** What the text takes to read. */
const TARGET_SECONDS = 20

/** The service would refuse the same sample again, so it is thrown away. */
export class VoiceSampleRejected extends Error {
  override name = 'VoiceSampleRejected'
}

/** What `onSubmit` rejects with when the service has not taken the sample. */
export function refusedSample(error: unknown): Error {
  // This is called from error handlers and not while rendering, so the words come from `getT`; a
  // hook could not be used here.
  const { t } = getT(voiceWords)
  const desktop = getT(voiceDesktopWords)
  // Matters in the `failed` case alone. An error that is not an APIError has no code to look up,
  // hence `undefined`.
  const key = ownSampleErrorKey(error instanceof APIError ? error.code : undefined)
  switch (voiceEnrollProblem(error)) {
    case 'noVoice':
      return new VoiceSampleRejected(desktop.t('voiceNoVoice'))
    case 'tooShort':
      return new VoiceSampleRejected(t('recTooShort', { min: SHORTEST_VOICE_SAMPLE }))
    case 'rateLimited':
      return new Error(desktop.t('voiceTooManyTries'))
    case 'accessOff':
      // Not awaited, so that the message does not have to wait for the refresh.
      void refreshVoices()
      return new Error(t('accessOffNotice'))
    case 'failed':
      // Any key but the generic one is taken as a verdict on the sample itself, which is then
      // thrown away. With the generic key the recording is kept for another try.
      if (key !== 'errGeneric') return new VoiceSampleRejected(getT(ownSampleWords).t(key))
      return new Error(t('recUploadFailed'))
  }
}

interface VoiceSampleRecorderProps {
  /** Rejects with what to tell the person. `locale` is the language that is spoken. */
  onSubmit(sample: Blob, locale: string): Promise<void>
  onCancel(): void
  /** What was agreed to, which says what becomes of the recording. */
  consentVersion: string
}

/** The microphone opens when the person starts, and only then. */
export function VoiceSampleRecorder({ onSubmit, onCancel, consentVersion }: VoiceSampleRecorderProps) {
  const { t } = useT(voiceWords)
  const recorder = useVoiceSampleRecorder()
  const { state } = recorder
  const [failure, setFailure] = useState<string | null>(null)
  const startButton = useRef<HTMLButtonElement>(null)
  const saveButton = useRef<HTMLButtonElement>(null)
  const isRecorded = state.phase === 'recorded'
  // Going from one view to the other removes the button that was just pressed, and the focus with
  // it. The save button is the target once there is a recording, the start button after a reset.
  // The effect depends on the boolean and not on `state`, because seconds and level change during
  // the recording and the focus must not be handled anew each time.
  useEffect(() => takeLostFocus(isRecorded ? saveButton.current : startButton.current), [isRecorded])

  // Used for the first start, for another try after a problem and for recording over a finished
  // sample. The old message goes first, or it would stand below a recording that it is not about.
  function start() {
    setFailure(null)
    recorder.start()
  }
  // A rejection ends here as the text of the banner. After a success nothing changes in this
  // component; what comes next is up to the caller.
  const [save, isSaving] = useBusyAction(async (sample: Blob) => {
    setFailure(null)
    try {
      // The text to read is shown in the interface language, so that language is passed as the
      // spoken one.
      await onSubmit(sample, getEffectiveUiLanguage())
    } catch (error) {
      // The banner is drawn outside both views, so the reason can still be read after the reset
      // has taken the sample away.
      if (error instanceof VoiceSampleRejected) recorder.reset()
      // Something thrown that is not an Error, or an Error without a message, gets the general
      // upload text, as an empty string would show no banner.
      setFailure((error instanceof Error && error.message) || t('recUploadFailed'))
    }
  })

  return (
    <div className="flex flex-col gap-4">
      {state.phase === 'recorded' ? (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <RecordedSample sample={state.sample} seconds={state.seconds} />
          <span className="ms-auto flex gap-2">
            <Button variant="ghost" disabled={isSaving} onClick={onCancel}>
              {t('cancel')}
            </Button>
            <Button variant="ghost" disabled={isSaving} onClick={start}>
              {t('recAgain')}
            </Button>
            <Button ref={saveButton} variant="main" loading={isSaving} onClick={() => save(state.sample)}>
              {t('recSave')}
            </Button>
          </span>
        </div>
      ) : (
        <>
          <RecorderHeader state={state} />
          <p className="text-pretty text-[20px]/7.5">{t('recText')}</p>
          <div className="flex flex-wrap items-center gap-2">
            {/* One button for both, so that the focus stays on it. */}
            <Button
              ref={startButton}
              variant={state.phase === 'recording' ? 'stop' : 'main'}
              loading={state.phase === 'opening'}
              onClick={state.phase === 'recording' ? recorder.stop : start}
            >
              {t(state.phase === 'recording' ? 'recStop' : isProblem(state) ? 'recAgain' : 'recStart')}
            </Button>
            {state.phase === 'recording' ? (
              <StillNeeded seconds={TARGET_SECONDS - Math.floor(state.seconds)} />
            ) : (
              <Button variant="ghost" onClick={onCancel}>
                {t('cancel')}
              </Button>
            )}
          </div>
          {isProblem(state) && <Problem problem={state.phase} />}
        </>
      )}
      <p className="text-pretty text-small text-tx3">
        {t(consentVersion === VOICE_CONSENT_V3_VERSION ? 'recKept' : 'recNotKept')}
      </p>
      {failure && <NotificationBanner intent="error" title={failure} />}
    </div>
  )
}

/**
 * The prompt tells how long to read. While recording, the clock and the level take its place;
 * `seconds` and `level` are read only after the check on `phase` has narrowed the state to the one
 * that has them.
 */
function RecorderHeader({ state }: { state: VoiceRecorderState }) {
  const { t } = useT(voiceWords)
  if (state.phase !== 'recording') {
    return (
      <div>
        <h3 className="font-strong text-head">{t('recPrompt')}</h3>
        <p className="text-pretty text-tx2">{t('recInstructions', { seconds: TARGET_SECONDS })}</p>
      </div>
    )
  }
  return (
    <div className="flex min-h-11 items-center gap-3.5">
      <span className="size-2 rounded-round bg-rec" />
      <span className="text-title tabular-nums">{formatDurationSec(state.seconds)}</span>
      <span className="ms-auto">
        <LevelBars level={state.level} label={t('recLevel')} />
      </span>
    </div>
  )
}

/**
 * Counts down to the target. At 12.7 recorded seconds the caller passes 20 - 12 = 8; from 20
 * seconds on the value is 0 or below and the text says that it is enough. Just that last text is a
 * status, so a screen reader is not interrupted by each second. The target is no limit: the
 * recording goes on until it is stopped.
 */
function StillNeeded({ seconds }: { seconds: number }) {
  const { t } = useT(voiceWords)
  return (
    <span className="ms-1 text-small text-tx3 tabular-nums">
      {seconds > 0 ? t('recMore', { seconds }) : <span role="status">{t('recEnough')}</span>}
    </span>
  )
}

/**
 * The sample is in memory already, so `load` hands it over as it is, and a fixed `soundKey` will
 * do for the single sound of this player.
 */
function RecordedSample({ sample, seconds }: { sample: Blob; seconds: number }) {
  const { t } = useT(voiceWords)
  const player = useSamplePlayer()
  return (
    <>
      <PlaySampleButton player={player} soundKey="recorded" load={async () => sample} label={t('recPlay')} />
      <span role="status">
        <span className="block font-label">{t('recSample')}</span>
        <span className="block text-small text-tx3 tabular-nums">{formatDurationSec(seconds)}</span>
      </span>
    </>
  )
}

/**
 * A phase counts as a problem if it is not one of these four. The compiler does not check this
 * list against the type: a new ordinary phase has to be added here, or `Problem` is drawn for it
 * and finds no text.
 */
function isProblem(state: VoiceRecorderState): state is { phase: VoiceRecorderProblem } {
  return !['idle', 'opening', 'recording', 'recorded'].includes(state.phase)
}

/**
 * The Record type makes the compiler ask for a text as soon as a new problem is added. Only
 * `denied` can lead to the settings, and only where they can be opened; the other problems show
 * their text without a button.
 */
function Problem({ problem }: { problem: VoiceRecorderProblem }) {
  const { t } = useT(voiceWords)
  const desktop = useT(voiceDesktopWords)
  const texts: Record<VoiceRecorderProblem, string> = {
    tooShort: t('recTooShort', { min: SHORTEST_VOICE_SAMPLE }),
    denied: desktop.t(DENIED_KEYS[launchValues.platform] ?? 'voiceMicDeniedLinux'),
    noMic: desktop.t('voiceMicNone'),
    busy: desktop.t('voiceMicBusy'),
    recordingElsewhere: desktop.t('voiceRecordingElsewhere'),
    unsupported: desktop.t('voiceRecUnsupported'),
    failed: t('recFailed'),
  }
  return (
    <NotificationBanner
      intent="warning"
      role="alert"
      title={texts[problem]}
      action={
        problem === 'denied' && canOpenMicSettings()
          ? { label: t('recOpenSettings'), onClick: openMicSettings }
          : undefined
      }
    />
  )
}

/**
 * The platforms with a text of their own. Any other, such as `linux`, finds nothing here and gets
 * the fallback in `Problem`. It may stand below `Problem`, because it is read when that renders,
 * after the module has loaded.
 */
const DENIED_KEYS: Partial<Record<string, 'voiceMicDeniedMac' | 'voiceMicDeniedWindows'>> = {
  darwin: 'voiceMicDeniedMac',
  win32: 'voiceMicDeniedWindows',
}
