import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useT } from '@renderer/lib/i18n'
import { FILES_DROPPED_EVENT, leaveDroppedFiles } from '@renderer/lib/media/dropped-files'
import { isSupported } from '@renderer/lib/media/supported-files'
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { statusWords } from '../words'

export function DropZone() {
  const { t } = useT(statusWords)
  if (!useGlobalDragDrop()) return null
  return (
    // It takes the drop itself: an element of a page may be replaced while the files hover over it, and their drop is lost.
    <div className="pointer-events-auto fixed inset-0 z-drop animate-fade-in bg-bg/85 p-4 backdrop-blur-lg">
      <div
        role="status"
        className="flex h-full flex-col items-center justify-center gap-1 rounded-window border-2 border-accline border-dashed"
      >
        <LogoBars size="xl" className="mb-5" />
        <p className="font-strong text-title">{t('dropTitle')}</p>
        <p className="text-read text-tx2">{t('dropBody')}</p>
      </div>
    </div>
  )
}

/** Takes sound and video files dropped anywhere on the window to the transcribe hub. True while files hover. */
function useGlobalDragDrop(): boolean {
  const { t } = useT(statusWords)
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const [isDraggingOver, setIsDraggingOver] = useState(false)

  function openUploadPage(files: File[]) {
    leaveDroppedFiles(files)
    useTranscribeHubStore.getState().requestFocus('active', 'upload')
    if (pathname === PLACES.upload.href)
      window.dispatchEvent(new CustomEvent(FILES_DROPPED_EVENT, { detail: { files } }))
    else void navigate(PLACES.upload.href, { state: { droppedFiles: true } })
  }

  function reportUnusable(files: File[]) {
    const [first] = files
    if (!first) return
    const title = t('dropUnusable', { count: files.length, name: first.name })
    notify('warning', title, { id: 'unusable-drop', body: t('dropUnusableBody') })
  }

  useFileDrag('dragenter', (transfer) => {
    if (!isPictureForNotes(transfer)) setIsDraggingOver(true)
  })
  useFileDrag('dragleave', (_transfer, { relatedTarget }) => {
    if (!relatedTarget) setIsDraggingOver(false)
  })
  useFileDrag('dragover', (transfer) => {
    transfer.dropEffect = 'copy'
  })
  useFileDrag('drop', (transfer, { isTaken }) => {
    setIsDraggingOver(false)
    // On Windows a stray enter can follow the drop in the same turn.
    setTimeout(() => setIsDraggingOver(false))
    if (isTaken) return
    reportUnusable([...transfer.files].filter((file) => !isSupported(file)))
    const files = [...transfer.files].filter(isSupported)
    if (files.length > 0) openUploadPage(files)
  })

  return isDraggingOver
}

/** The notes take pictures themselves, so they must stay in sight. */
function isPictureForNotes({ items }: DataTransfer): boolean {
  const hasPicture = [...items].some(({ type }) => type.startsWith('image/'))
  return hasPicture && document.querySelector('[data-notes-editor] [contenteditable="true"]') !== null
}

/** Dragged text and links are left to the page. */
function useFileDrag(
  name: 'dragenter' | 'dragleave' | 'dragover' | 'drop',
  /** `relatedTarget` is what the files are over instead: nothing once they have left the window. */
  listener: (transfer: DataTransfer, how: { isTaken: boolean; relatedTarget: EventTarget | null }) => void,
) {
  useWindowEvent(name, (event) => {
    if (!event.dataTransfer?.types.includes('Files')) return
    const { defaultPrevented: isTaken, relatedTarget } = event
    event.preventDefault()
    listener(event.dataTransfer, { isTaken, relatedTarget })
  })
}
