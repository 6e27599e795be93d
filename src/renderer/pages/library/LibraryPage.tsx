import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { useSearchParams } from 'react-router'
import { LibraryView } from './LibraryView'
import { viewNamed } from './views'
import { libraryPageWords } from './words'

export default function LibraryPage() {
  const { t } = useT(libraryPageWords)
  const [query] = useSearchParams()
  const view = viewNamed(query.get('in') ?? '')
  if ('coming' in view) {
    return <ComingPage title={t(view.title)} heading={t(view.coming[0])} description={t(view.coming[1])} />
  }
  return <LibraryView view={view} />
}
