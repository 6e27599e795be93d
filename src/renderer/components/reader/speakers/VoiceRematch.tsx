import { Button } from '@renderer/components/ui/Button'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useUserProfile } from '@renderer/lib/account/use-user-profile'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { speakerToName } from '@renderer/lib/transcript/speaker-labels'
import { ownSampleErrorKey, rematchErrorKey } from '@renderer/lib/voice/own-voice'
import { refreshVoices, useVoiceProfiles } from '@renderer/lib/voice/queries'
import {
  addOwnVoiceFromRecording,
  rematchVoices,
  resyncLocalVoiceprint,
  VoiceOwnSampleError,
} from '@renderer/lib/voice/requests'
import { ownSampleWords } from '@renderer/lib/voice/words'
import { isOwnSpeakerName } from '@shared/speakers/names'
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { isOnlyTextInCloud, useRecordingMedia } from '../player/use-recording-media'
import { Working } from '../Working'
import { autoNamedForRow } from './Suggestions'
import type { SpeakerSuggestionsView } from './use-speaker-suggestions'
import type { ReaderSpeaker } from './who-spoke'
import { voiceRematchWords } from './words'

interface VoiceRematchProps {
  recording: OpenRecording
  rows: readonly ReaderSpeaker[]
  suggestions: SpeakerSuggestionsView
}

/** Has the account look once more for voices that it knows, or learn the user's own from a recording that names them. */
export function VoiceRematch({ recording, rows, suggestions }: VoiceRematchProps) {
  const { t } = useT(voiceRematchWords)
  const errors = useT(ownSampleWords)
  const queries = useQueryClient()
  const { id, savesTo, detail } = recording
  const media = useRecordingMedia(recording)
  const profile = useUserProfile().data?.profile ?? null
  const { data: voices, voiceEnabled } = useVoiceProfiles()
  const [hasSearched, setSearched] = useState(false)
  const [hasLearned, setLearned] = useState(false)

  async function attempt(act: () => Promise<unknown>, keyOf: typeof rematchErrorKey) {
    try {
      await act()
      return true
    } catch (error) {
      console.warn('[Speakers] voices:', error)
      notify('error', errors.t(keyOf(error instanceof VoiceOwnSampleError ? error.code : undefined)))
      return false
    }
  }
  const [search, isStarting] = useBusyAction(async () => {
    if (!(await attempt(() => rematchVoices(id), rematchErrorKey))) return
    await queries.invalidateQueries({ queryKey: queryKeys.speakerSuggestions(id) })
    // It may be over already.
    await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
    setSearched(true)
  })
  const [learn, isLearning] = useBusyAction(async (speakerId: string) => {
    if (!(await attempt(() => addOwnVoiceFromRecording({ transcriptId: id, speakerId }), ownSampleErrorKey))) return
    resyncLocalVoiceprint()
    void refreshVoices()
    setLearned(true)
  })

  const canBeHeard = savesTo === 'cloud' && detail.mediaId && !media.isLoading && !isOnlyTextInCloud(media)
  if (!canBeHeard || !voices || !voiceEnabled) return null
  const { self, people, named } = voices
  const knowsSomebody = self || named.length > 0 || people.some(({ status }) => status === 'enrolled')
  const canSearch = knowsSomebody && rows.some(({ name }) => !name)
  // Where the user was recognised, their voice is known well enough.
  const own = rows.find((row) => isOwnSpeakerName(row.name, profile) && !autoNamedForRow(suggestions.autoNamed, row))
  const canLearn = own && self && !hasLearned
  const speakerId = (label: string) => speakerToName(label, detail.speakers).id || label
  const outcome = hasSearched && canSearch ? t('readerNobodyByVoice') : hasLearned && t('readerVoiceLearned')
  if (suggestions.isRecognising) return <Working>{t('readerFindingByVoice')}</Working>
  if (!canSearch && !canLearn && !outcome) return null
  return (
    <div className="-ms-2.5 flex flex-wrap items-center gap-x-1">
      {canSearch && (
        <Button
          // It was away while the service listened.
          ref={hasSearched ? takeLostFocus : undefined}
          variant="ghost"
          size="sm"
          loading={isStarting}
          onClick={() => void search()}
        >
          {t('readerFindByVoice')}
        </Button>
      )}
      {canLearn && (
        <Button variant="ghost" size="sm" loading={isLearning} onClick={() => void learn(speakerId(own.label))}>
          {t('readerLearnVoice')}
        </Button>
      )}
      <p role="status" className="ms-2.5 text-small text-tx2 empty:hidden">
        {outcome}
      </p>
    </div>
  )
}
