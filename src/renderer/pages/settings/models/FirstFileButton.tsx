import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { PLACES } from '@renderer/lib/navigation/places'
import { Upload } from 'lucide-react'
import { Link } from 'react-router'
import { modelWords } from './words'

/** The next step once this computer is ready. */
export function FirstFileButton() {
  const { t } = useT(modelWords)
  const requestFocus = useTranscribeHubStore((hub) => hub.requestFocus)
  return (
    <Button asChild variant="main">
      <Link to={PLACES.upload.href} draggable={false} onClick={() => requestFocus('active', 'upload')}>
        <Upload />
        {t('localFirstFile')}
      </Link>
    </Button>
  )
}
