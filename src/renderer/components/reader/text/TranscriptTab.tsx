/*
 * Puts together what the transcript tab shows for one recording and hands it to
 * `ReaderTranscriptLanguages`: the original text, the saved translation if there is one, and
 * `renderTurns` for drawing translated segments. Both texts get the same speakers, typed names and
 * rename function, so a name can be changed from either. When names cannot be changed, `onRename`
 * is undefined and they can only be read.
 */
import { useT } from '@renderer/lib/i18n'
import { canNameSpeakers, type OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameSpeaker } from '@renderer/lib/reader/rename-speaker'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import { namesTypedForLines } from '@renderer/lib/transcript/speaker-labels'
import { useCallback, useEffect, useMemo, useRef } from 'react'
import { useMomentPins } from '../notes/use-recording-notes'
import { CorrectedRecording } from '../speakers/ParagraphSpeaker'
import { ReaderTranscriptLanguages } from '../translations/ReaderTranscriptLanguages'
import { savedTranslationOf } from '../translations/saved-translation'
import type { RenderTurns } from '../translations/TranslationBodies'
import { speakersNow } from '../translations/translated-text'
import { SpeakerSegmentBlocks } from './SpeakerSegmentBlocks'
import { SpellingSuggestions } from './spelling/SpellingSuggestions'
import { type RenameSpeaker, TranscriptText } from './TranscriptText'
import { textWords } from './words'

export function TranscriptTab({ recording }: { recording: OpenRecording }) {
  const { t } = useT(textWords)
  const { segments, words, speakers, fullText, status } = recording.detail
  const layout = layOutTranscript({ segments, words })
  const typedNames = useMemo(() => namesTypedForLines(segments), [segments])
  const withSpeakerNow = useMemo(() => speakersNow(segments), [segments])
  const { id, onlyHere, savesTo } = recording
  // Keeps its identity while `id` and `onlyHere` stay the same, so a new `recording` object alone
  // does not make the memoised `TranscriptText` draw again through this prop.
  const rename = useCallback<RenameSpeaker>(
    (speaker, name) => renameSpeaker({ id, onlyHere }, speaker, name),
    [id, onlyHere],
  )
  // The ref itself goes down as the context value. Its identity does not change, so a new
  // recording does not redraw the readers of the context, and they find the newest one in
  // `current` after each commit.
  const latest = useRef(recording)
  useEffect(() => {
    latest.current = recording
  })
  const pins = useMomentPins(recording)
  const saved = savedTranslationOf(recording.detail)
  const canName = canNameSpeakers(recording)
  const onRename = canName ? rename : undefined
  const renderTurns: RenderTurns = (turns) => (
    <SpeakerSegmentBlocks
      segments={turns.map(withSpeakerNow)}
      speakers={speakers}
      typedNames={typedNames}
      onRename={onRename}
    />
  )
  // Without laid out words the stored full text is shown, and without that a message, which
  // depends on whether the transcription failed. Only the full text gets `dir` auto; the message
  // keeps the direction of the page.
  const original =
    layout.words.length > 0 ? (
      <CorrectedRecording value={canName ? latest : null}>
        <TranscriptText layout={layout} speakers={speakers} typedNames={typedNames} pins={pins} onRename={onRename} />
      </CorrectedRecording>
    ) : (
      <p dir={fullText ? 'auto' : undefined} className="wrap-anywhere ms-4.5 whitespace-pre-line text-read">
        {fullText || t(status === 'failed' ? 'readerNotTranscribed' : 'readerNoWords')}
      </p>
    )

  return (
    <article aria-label={t('readerTranscript')} className="-ms-4.5 flex max-w-200 flex-col">
      {onlyHere && savesTo && <SpellingSuggestions id={id} stagingId={onlyHere} />}
      <ReaderTranscriptLanguages
        transcriptId={id}
        text={recording.detail}
        sourceLanguage={recording.detail.language}
        canManageCloud={savesTo === 'cloud'}
        saved={saved}
        original={original}
        savedBody={saved && renderTurns(saved.segments)}
        renderTurns={renderTurns}
      />
    </article>
  )
}
