import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { AudioWaveform } from 'lucide-react'
import { useState } from 'react'
import { isOnlyTextInCloud, useRecordingMedia } from '../../player/use-recording-media'
import { readerProcessingWords } from '../words'
import { canOfferImproveAccuracy } from './can-offer-improve-accuracy'
import { ImproveAccuracyDialog } from './ImproveAccuracyDialog'

/** Has the cloud transcribe a live recording again. While it is trimmed, that would bring the cut parts back. */
export function useImproveAccuracyMenu(recording: OpenRecording): MoreMenuPart {
  const { id, savesTo, detail } = recording
  const media = useRecordingMedia(recording)
  const { t } = useT(readerProcessingWords)
  const [isOpen, setOpen] = useState(false)
  const { mediaId, sourceType, mediaStatus = null, qualityCheck } = detail
  const isOffered =
    !detail.trim &&
    canOfferImproveAccuracy({
      owner: savesTo === 'cloud',
      mediaId,
      sourceType,
      mediaStatus,
      noSavedAudio: isOnlyTextInCloud(media),
      qualityCheck,
      allowAfterFinished: false,
    })
  const items = [
    { id: 'improve-accuracy', label: t('improveAccuracy'), icon: AudioWaveform, onSelect: () => setOpen(true) },
  ]
  return {
    items: isOffered ? items : [],
    dialogs: isOpen && <ImproveAccuracyDialog mediaId={mediaId} transcriptId={id} onClose={() => setOpen(false)} />,
  }
}
