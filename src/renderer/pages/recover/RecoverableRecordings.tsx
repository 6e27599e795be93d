import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'

export default function RecoverableRecordings() {
  const { t } = useT('desktop')
  return (
    <ComingPage title={t('comingRecover')} heading={t('comingRecoverTitle')} description={t('comingRecoverBody')} />
  )
}
