import { ComingPage } from '@renderer/components/page/ComingPage'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { useParams } from 'react-router'

export default function CollectionPage() {
  const { t } = useT('desktop')
  const { id } = useParams()
  const collection = useCollections().find((each) => each.id === id)
  return (
    <ComingPage
      title={collection?.name ?? t('comingCollection')}
      heading={t('comingCollectionTitle')}
      description={t('comingCollectionBody')}
    />
  )
}
