import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useT } from '@renderer/lib/i18n'
import { statusWords } from '../words'
import { useGlobalDragDrop } from './use-global-drag-drop'

export function DropZone() {
  const { t } = useT(statusWords)
  if (!useGlobalDragDrop()) return null
  return (
    <div className="pointer-events-none fixed inset-0 z-drop animate-fade-in bg-bg/85 p-4 backdrop-blur-lg">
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
