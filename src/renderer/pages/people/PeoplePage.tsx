import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { peopleWords } from './words'

export default function PeoplePage() {
  const { t } = useT(peopleWords)
  return <ComingPage title={t('v2ShellPeople')} heading={t('comingPeopleTitle')} description={t('comingPeopleBody')} />
}
