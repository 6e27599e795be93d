import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { recoverWords } from './words'

export default function RecoverableRecordings() {
  const { t } = useT(recoverWords)
  return (
    <ComingPage title={t('comingRecover')} heading={t('comingRecoverTitle')} description={t('comingRecoverBody')} />
  )
}
