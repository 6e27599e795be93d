import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'

export default function PeoplePage() {
  const { t } = useT('desktop')
  return <ComingPage title={t('v2ShellPeople')} heading={t('comingPeopleTitle')} description={t('comingPeopleBody')} />
}
