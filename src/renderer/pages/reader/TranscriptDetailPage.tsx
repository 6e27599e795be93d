import { ComingPage } from '@renderer/components/page/ComingPage'
import { recordingHref } from '@renderer/lib/hand-over'
import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { localIdOf } from '@shared/recordings/ids'
import { useParams } from 'react-router'

export default function TranscriptDetailPage() {
  const { t } = useT('desktop')
  const { id, stagingId = '' } = useParams()
  const href = recordingHref(id ?? localIdOf(stagingId))
  const recording = useTranscripts().data?.find((each) => recordingHref(each.id) === href)
  return (
    <ComingPage
      title={recording?.fileName || t('comingReader')}
      heading={t('comingReaderTitle')}
      description={t('comingReaderBody')}
    />
  )
}
