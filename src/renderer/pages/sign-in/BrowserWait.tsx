import { Button } from '@renderer/components/ui/Button'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { PROVIDER_NAMES } from '@renderer/lib/account/browser-sign-in'
import { useT } from '@renderer/lib/i18n'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import { View } from './View'
import { signInWords } from './words'

interface BrowserWaitProps {
  provider: BrowserSignInMethod
  onOpenAgain: () => void
  onCancel: () => void
}

export function BrowserWait({ provider, onOpenAgain, onCancel }: BrowserWaitProps) {
  const { t } = useT(signInWords)
  return (
    <View
      mark={<LogoBars size="lg" state="talking" className="self-start" />}
      title={t('browserTitle')}
      lead={provider === 'signup' ? t('browserSignUpBody') : t('browserBody', { provider: PROVIDER_NAMES[provider] })}
      onEscape={onCancel}
    >
      <div className="flex flex-wrap gap-2">
        <Button autoFocus onClick={onOpenAgain}>
          {t('browserOpenAgain')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('anotherWay')}
        </Button>
      </div>
    </View>
  )
}
