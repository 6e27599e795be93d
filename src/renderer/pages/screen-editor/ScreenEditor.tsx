import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { screenEditorWords } from './words'

export default function ScreenEditor() {
  const { t } = useT(screenEditorWords)
  return (
    <ComingPage
      title={t('comingScreenEditor')}
      heading={t('comingScreenEditorTitle')}
      description={t('comingScreenEditorBody')}
    />
  )
}
