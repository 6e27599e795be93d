import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT, useT } from '@renderer/lib/i18n'
import { showCloudCopy } from '@renderer/lib/library/detail'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { sendVideoAgain, syncToCloud } from '@renderer/lib/sync/requests'
import { formatTransferBytes } from '@renderer/lib/sync/transfers'
import type { StagingId } from '@shared/ids'
import { atLeast, normalizeSyncLevel } from '@shared/recordings/levels'
import { joinSentences } from '@shared/text/sentences'
import { useQuery } from '@tanstack/react-query'
import { CloudUpload } from 'lucide-react'
import { useState } from 'react'
import { hasCloudVideo, isOnlyTextInCloud, useRecordingMedia } from '../player/use-recording-media'
import { mediaWords } from './words'

type Level = 'audio' | 'everything'

const UNSENT_VIDEO = ['unsent-video']

const LABELS = { audio: 'readerSendAudio', everything: 'readerSendVideo' } as const

/** Sends what the account lacks of a recording that went there with less than all it has on this computer. */
export function useSendMenu(recording: OpenRecording): MoreMenuPart {
  const { t } = useT(mediaWords)
  const [asked, ask] = useState<Level | null>(null)
  const media = useRecordingMedia(recording)
  const { here, inAccount, savesTo } = recording
  const isSending = useSyncQueueStore(({ transfers }) =>
    transfers.some(({ clientStagingId, status }) => clientStagingId === here && status === 'running'),
  )
  const isFilmHere = media.local ? media.local.isVideo : false
  const lacksVideo = isFilmHere && media.cloud !== null && !hasCloudVideo(media.cloud)
  const followsByItself = sendsVideo(recording)
  const { data: isUnsent = false } = useQuery({
    queryKey: [...UNSENT_VIDEO, here, isSending],
    queryFn: () => isVideoUnsent(here),
    enabled: lacksVideo && followsByItself,
    gcTime: 0,
  })
  if (!here || !inAccount || savesTo !== 'cloud' || !media.local || !media.cloud) return { items: [] }

  const missing: Level[] = [
    ...(isOnlyTextInCloud(media) ? (['audio'] as const) : []),
    ...(lacksVideo && (!followsByItself || isUnsent) ? (['everything'] as const) : []),
  ]
  return {
    items: missing.map((level) => ({
      id: `send-${level}`,
      label: t(LABELS[level]),
      icon: CloudUpload,
      disabled: isSending,
      onSelect: () => ask(level),
    })),
    dialogs: asked && (
      <SendQuestion here={here} level={asked} onClose={() => ask(null)} onConfirm={() => void send(recording, asked)} />
    ),
  }
}

function sendsVideo({ detail }: OpenRecording): boolean {
  return atLeast(normalizeSyncLevel(detail.syncScope), 'everything')
}

async function isVideoUnsent(here: StagingId | null): Promise<boolean> {
  const reply = await desktop.offline.queue.listArrived()
  return reply.ok && reply.recordings.some((each) => each.clientStagingId === here && each.hasUnsentVideo)
}

interface SendQuestionProps {
  here: StagingId
  level: Level
  onClose(): void
  onConfirm(): void
}

function SendQuestion({ here, level, onClose, onConfirm }: SendQuestionProps) {
  const { t } = useT(mediaWords)
  const { data: size } = useQuery({
    queryKey: ['size-to-send', here],
    queryFn: async () => {
      const reply = await desktop.offline.queue.cloudSyncSizes([here])
      return (reply.ok && reply.sizes[0]) || null
    },
    gcTime: 0,
    retry: false,
  })
  const bytes = (level === 'audio' ? size?.audioBytes : size?.recordingBytes) ?? 0
  return (
    <ConfirmDialog
      open
      onOpenChange={(isOpen) => !isOpen && onClose()}
      title={t('readerSendTitle', { level })}
      description={joinSentences(
        t('readerSendBody'),
        bytes > 0 && t('readerSendSize', { size: formatTransferBytes(bytes) }),
      )}
      confirmText={t('readerSendConfirm')}
      onConfirm={() => {
        onClose()
        onConfirm()
      }}
    />
  )
}

/** The change of level is kept here and in the account, so the upload goes on after a restart. */
async function send(recording: OpenRecording, level: Level): Promise<void> {
  const { here, inAccount, title, detail } = recording
  if (!here || !inAccount) return
  if (level === 'everything' && sendsVideo(recording)) {
    await sendVideoAgain(here)
    return queryClient.invalidateQueries({ queryKey: UNSENT_VIDEO })
  }
  try {
    const reply = await desktop.syncScope.flip({
      resourceType: 'transcript',
      resourceId: inAccount,
      fromScope: detail.syncScope,
      toScope: level,
      localStagingId: here,
    })
    if (!reply.ok) throw new Error(reply.error)
  } catch (error) {
    notify('error', getT(mediaWords).t('readerSendFailed'), { body: explainError(error) })
    return
  }
  await syncToCloud(here, title, { level, showCopy: showCloudCopy })
  const queryKey = queryKeys.transcript(inAccount)
  await queryClient.invalidateQueries({ queryKey })
  // Sound that joins its text has a record of its own in the cloud, and the earlier one is gone.
  const { mediaId } = queryClient.getQueryData<OpenRecording['detail']>(queryKey) ?? detail
  void queryClient.invalidateQueries({ queryKey: queryKeys.cloudMedia(mediaId) })
}
