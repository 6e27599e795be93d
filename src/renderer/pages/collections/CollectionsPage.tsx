import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { collectionsWords } from './words'

export default function CollectionsPage() {
  const { t } = useT(collectionsWords)
  return (
    <ComingPage
      title={t('v2ShellCollections')}
      heading={t('comingCollectionsTitle')}
      description={t('comingCollectionsBody')}
    />
  )
}
