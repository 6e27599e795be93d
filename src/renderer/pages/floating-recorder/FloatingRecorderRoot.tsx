import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useT } from '@renderer/lib/i18n'
import { floatingRecorderWords } from './words'

export default function FloatingRecorderRoot() {
  const { t } = useT(floatingRecorderWords)
  return (
    <main
      data-window-drag
      className="fixed inset-0 flex items-center gap-3 bg-pop px-4.5 text-tx2 inset-ring inset-ring-line2"
    >
      <LogoBars state="silent" />
      {t('floatingRecorderIdle')}
    </main>
  )
}
