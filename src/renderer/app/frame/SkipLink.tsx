import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { frameWords } from '../words'

/** A button, because the address's fragment belongs to the router. Only the keyboard ever sees it. */
export function SkipLink() {
  const { t } = useT(frameWords)
  return (
    <Button variant="main" onClick={focusPage} className="absolute start-2.5 top-1.5 z-tooltip not-focus:sr-only">
      {t('skipToPage')}
    </Button>
  )
}
