import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameSpeaker } from '@renderer/lib/reader/rename-speaker'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useMomentPins } from '../notes/use-recording-notes'
import { CorrectedRecording } from '../speakers/ParagraphSpeaker'
import { SpeakerSegmentBlocks } from './SpeakerSegmentBlocks'
import { type RenameSpeaker, TranscriptText } from './TranscriptText'
import { type Wording, WordingChoice } from './WordingChoice'
import { textWords } from './words'

export function TranscriptTab({ recording }: { recording: OpenRecording }) {
  const { t } = useT(textWords)
  const { segments, words, speakers, fullText, translatedSegments } = recording.detail
  const layout = layOutTranscript({ segments, words })
  const [wording, setWording] = useState<Wording>('original')
  const { id, stagingId, savesTo } = recording
  const rename = useCallback<RenameSpeaker>(
    (speaker, name) => renameSpeaker({ id, stagingId }, speaker, name),
    [id, stagingId],
  )
  const latest = useRef(recording)
  useEffect(() => {
    latest.current = recording
  })
  const pins = useMomentPins(recording)
  const hasTranslation = Boolean(translatedSegments?.length)

  return (
    <article aria-label={t('readerTranscript')} className="-ms-4.5 flex max-w-200 flex-col">
      {hasTranslation && <WordingChoice value={wording} onChange={setWording} />}
      {wording === 'translation' && translatedSegments ? (
        <SpeakerSegmentBlocks segments={translatedSegments} speakers={speakers} />
      ) : layout.words.length > 0 ? (
        <CorrectedRecording value={savesTo ? latest : null}>
          <TranscriptText layout={layout} speakers={speakers} pins={pins} onRename={savesTo ? rename : undefined} />
        </CorrectedRecording>
      ) : (
        <p dir="auto" className="wrap-anywhere whitespace-pre-line text-read">
          {fullText || t('readerNoWords')}
        </p>
      )}
    </article>
  )
}
