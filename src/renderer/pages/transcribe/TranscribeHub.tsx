import { ComingHub } from '@renderer/components/page/ComingHub'
import { Coming } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { FILES_DROPPED_EVENT, takeDroppedFiles } from '@renderer/lib/media/dropped-files'
import { TRANSCRIBE_TABS, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { FileAudio } from 'lucide-react'
import { useState } from 'react'
import { transcribeWords } from './words'

const WORDS = { upload: 'comingUpload', social: 'comingLink', cloud: 'comingCloud' } as const

export default function TranscribeHub() {
  const { t } = useT(transcribeWords)
  const { activeTab, requestFocus } = useTranscribeHubStore()
  const [files, setFiles] = useState<File[]>([])

  const takeFiles = () => setFiles(takeDroppedFiles())
  useOneTimeParams({ state: ['droppedFiles'] }, takeFiles)
  useWindowEvent(FILES_DROPPED_EVENT, takeFiles)

  return (
    <ComingHub
      title={t('sidebarTranscribe')}
      tabs={TRANSCRIBE_TABS}
      labelOf={(tab) => t(`${WORDS[tab]}Tab`)}
      activeTab={activeTab}
      onTabChange={(tab) => requestFocus('active', tab)}
    >
      <Coming heading={t(`${WORDS[activeTab]}Title`)} description={t(`${WORDS[activeTab]}Body`)}>
        {activeTab === 'upload' && files.length > 0 ? <DroppedFiles files={files} /> : undefined}
      </Coming>
    </ComingHub>
  )
}

function DroppedFiles({ files }: { files: File[] }) {
  const { t } = useT(transcribeWords)
  const names = [...new Set(files.map(({ name }) => name))]
  return (
    <div role="status" className="w-full max-w-115 rounded-row bg-muted px-4 py-3">
      <p className="text-small text-tx2">{t('comingUploadDropped', { count: files.length })}</p>
      <ul className="mt-1.5 max-h-28 overflow-y-auto">
        {names.map((name) => (
          <li key={name} className="flex h-7 items-center gap-2.5">
            <FileAudio className="text-tx3" />
            <bdi title={name} className="truncate">
              {name}
            </bdi>
          </li>
        ))}
      </ul>
    </div>
  )
}
