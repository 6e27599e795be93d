import { ComingPage } from '@renderer/components/page/ComingPage'
import { GoHomeButton } from '@renderer/components/page/GoHomeButton'
import { useT } from '@renderer/lib/i18n'
import { supportWords } from './words'

export default function SupportPage() {
  const { t } = useT(supportWords)
  return (
    <ComingPage
      title={t('comingSupport')}
      heading={t('comingSupportTitle')}
      description={t('comingSupportBody')}
      action={<GoHomeButton />}
    />
  )
}
