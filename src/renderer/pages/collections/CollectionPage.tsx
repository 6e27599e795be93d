import { ComingPage } from '@renderer/components/page/ComingPage'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { useParams } from 'react-router'
import { collectionsWords } from './words'

export default function CollectionPage() {
  const { t } = useT(collectionsWords)
  const { id } = useParams()
  const collection = useCollections().collections.find((each) => each.id === id)
  return (
    <ComingPage
      title={collection?.name ?? t('comingCollection')}
      heading={t('comingCollectionTitle')}
      description={t('comingCollectionBody')}
    />
  )
}
