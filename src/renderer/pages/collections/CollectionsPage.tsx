import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'

export default function CollectionsPage() {
  const { t } = useT('desktop')
  return (
    <ComingPage
      title={t('v2ShellCollections')}
      heading={t('comingCollectionsTitle')}
      description={t('comingCollectionsBody')}
    />
  )
}
