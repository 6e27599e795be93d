import { useT } from '@renderer/lib/i18n'
import { liveCaptionsWords } from './words'

export default function LiveCaptionsRoot() {
  const { t } = useT(liveCaptionsWords)
  return (
    <main
      data-window-drag
      className="fixed inset-0 flex items-center bg-pop px-6.5 text-lead text-tx2 inset-ring inset-ring-line2"
    >
      {t('liveCaptionsIdle')}
    </main>
  )
}
