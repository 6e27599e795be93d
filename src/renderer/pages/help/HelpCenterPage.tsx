import { ComingPage } from '@renderer/components/page/ComingPage'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { helpWords } from './words'

export default function HelpCenterPage() {
  const { t } = useT(helpWords)
  const open = useFramePanels((panels) => panels.open)
  return (
    <ComingPage
      title={t('comingHelpCenter')}
      heading={t('comingHelpCenterTitle')}
      description={t('comingHelpCenterBody')}
      action={<Button onClick={() => open('help')}>{t('comingHelpCenterAction')}</Button>}
    />
  )
}
