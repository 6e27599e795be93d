import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { FILES_DROPPED_EVENT, takeDroppedFiles } from '@renderer/lib/media/dropped-files'
import { COMMON_UPLOAD_FORMATS, isSupported } from '@renderer/lib/media/supported-files'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { forgetFailedJob } from '../imports'
import { EngineSection } from '../options/EngineSection'
import { useLocalTranscriptionRouting, useStartOnceKnown } from '../options/use-local-transcription-routing'
import { importWords } from '../words'
import { AlreadyTranscribedDialog, DuplicateUploadDialog } from './DuplicateUploadDialog'
import { UploadDropZone } from './UploadDropZone'
import { UploadFileList } from './UploadFileList'
import { uploadFile, uploadSecondCopy } from './upload-file'
import {
  addFiles,
  canStart,
  followUploadJobs,
  removeFile,
  retryFileJob,
  startUploads,
  type UploadFile,
  useUploadFiles,
} from './upload-files'

export function UploadPanel() {
  const { t } = useT(importWords)
  const routing = useLocalTranscriptionRouting('upload')
  const files = useUploadFiles()
  const [unsupported, setUnsupported] = useState<File[]>([])
  const [askedId, setAskedId] = useState<string>()
  const asked = files.find(({ id }) => id === askedId)
  const list = useRef<HTMLUListElement>(null)
  const startButton = useRef<HTMLButtonElement>(null)
  const chooseButton = useRef<HTMLButtonElement>(null)

  useEffect(() => void followUploadJobs(), [])
  useDroppedFiles(takeFiles)

  function takeFiles(picked: File[]) {
    addFiles(picked.filter(isSupported))
    setUnsupported(picked.filter((file) => !isSupported(file)))
    requestAnimationFrame(() => startButton.current?.focus())
  }

  const start = useStartOnceKnown(routing, startNow)

  /** A file that was refused as a duplicate asks once more. */
  function startNow(wanted: UploadFile[]) {
    // One may have been removed or started while it waited.
    const rows = files.filter((file) => canStart(file) && wanted.some(({ id }) => id === file.id))
    const askedBefore = rows.find(isRefused)
    if (askedBefore) setAskedId(askedBefore.id)
    const jobs = rows.filter(({ canRetryJob }) => canRetryJob)
    if (jobs.length > 0) leaveStartButton()
    for (const row of jobs) void retryFileJob(row)
    const ready = rows.filter((row) => !row.canRetryJob && !isRefused(row))
    const toCloud = ready.filter(goesToCloud)
    toCloud.forEach(forgetFailedJob)
    if (toCloud.length > 0) leaveStartButton()
    for (const row of toCloud) {
      // One that was cancelled begins anew, perhaps before the cloud was ever asked.
      const duplicate = row.upload && row.status !== 'cancelled' ? undefined : { checkDuplicate: true }
      void ask(row, uploadFile(row, { ...routing.cloudRequest, duplicate }))
    }
    startHere(ready.filter((row) => !goesToCloud(row)))
  }

  function startHere(rows: UploadFile[], { force = false } = {}) {
    if (rows.length === 0) return
    routing.startWhenReady(async (options) => {
      rows.forEach(forgetFailedJob)
      leaveStartButton()
      const refusedId = await startUploads(rows, { ...options, force })
      if (refusedId) setAskedId(refusedId)
    })
  }

  /** What the person keeps on this computer stays there, also when it is tried again. */
  function goesToCloud({ isKeptHere }: UploadFile): boolean {
    return routing.engine === 'cloud' && !isKeptHere
  }

  /** What one side has does not keep the file from the other. */
  function isRefused(row: UploadFile): boolean {
    return Boolean(goesToCloud(row) ? row.cloudDedupHit : row.alreadyTranscribedPrior)
  }

  async function ask({ id }: UploadFile, isRefused: Promise<boolean>) {
    if (await isRefused) setAskedId((current) => current ?? id)
  }

  function leaveStartButton() {
    if (document.activeElement === startButton.current) list.current?.focus()
  }

  function remove(row: UploadFile) {
    removeFile(row)
    const next = files.length > 1 ? list : chooseButton
    next.current?.focus()
  }

  return (
    <>
      <div className="flex flex-col gap-3">
        <UploadDropZone isCompact={files.length > 0} chooseButton={chooseButton} onFiles={takeFiles} />
        {unsupported[0] && (
          <NotificationBanner
            intent="warning"
            title={t('uploadUnsupported', { count: unsupported.length, name: unsupported[0].name })}
            body={t('uploadUnsupportedBody', { formats: COMMON_UPLOAD_FORMATS })}
            onDismiss={() => setUnsupported([])}
          />
        )}
        {files.length > 0 && (
          <UploadFileList
            files={files}
            list={list}
            startButton={startButton}
            onStartUploads={() => start(files.filter(canStart))}
            onRetry={(row) => (row.canRetryJob ? startNow([row]) : start([row]))}
            onRemove={remove}
          />
        )}
      </div>
      <EngineSection routing={routing} />
      {asked?.alreadyTranscribedPrior && (
        <AlreadyTranscribedDialog
          name={asked.name}
          prior={asked.alreadyTranscribedPrior}
          onClose={() => setAskedId(undefined)}
          onTranscribeAgain={() => startHere([asked], { force: true })}
        />
      )}
      {asked?.cloudDedupHit && (
        <DuplicateUploadDialog
          name={asked.cloudDedupHit.name ?? asked.name}
          hit={asked.cloudDedupHit}
          onClose={() => setAskedId(undefined)}
          onUploadAgain={() => void uploadSecondCopy(asked, routing.cloudRequest)}
        />
      )}
    </>
  )
}

/** Files that were dropped on the window, before this panel was shown or since. */
function useDroppedFiles(onFiles: (files: File[]) => void): void {
  function take() {
    const files = takeDroppedFiles()
    if (files.length > 0) onFiles(files)
  }
  const takeWaiting = useEffectEvent(take)
  useEffect(() => takeWaiting(), [])
  useOneTimeParams({ state: ['droppedFiles'] }, take)
  useWindowEvent(FILES_DROPPED_EVENT, take)
}
