import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'

export default function ScreenEditor() {
  const { t } = useT('desktop')
  return (
    <ComingPage
      title={t('comingScreenEditor')}
      heading={t('comingScreenEditorTitle')}
      description={t('comingScreenEditorBody')}
    />
  )
}
