import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { Download, Ellipsis, Search, Sparkles } from 'lucide-react'
import { kitPageWords } from '../words'
import { Sample } from './Sample'

export function ButtonSamples() {
  const { t } = useT(kitPageWords)
  return (
    <>
      <Sample caption="mainAction">
        <Button variant="main">{t('save')}</Button>
        <Button variant="main" loading>
          {t('save')}
        </Button>
        <Button variant="main" disabled>
          {t('save')}
        </Button>
      </Sample>
      <Sample caption="otherButtons">
        <Button>{t('share')}</Button>
        <Button variant="outline">{t('rename')}</Button>
        <Button variant="ghost">{t('keep')}</Button>
        <Button variant="danger">{t('discard')}</Button>
        <Button variant="ai">
          <Sparkles />
          {t('summary')}
        </Button>
        <Button variant="stop">{t('stop')}</Button>
        <Button variant="link">{t('learnMore')}</Button>
      </Sample>
      <Sample caption="buttonSizes">
        <Button size="sm">{t('share')}</Button>
        <Button size="lg">{t('share')}</Button>
        <Button>
          <Download />
          {t('save')}
        </Button>
        <Button loading>
          <Download />
          {t('save')}
        </Button>
      </Sample>
      <Sample caption="iconButtons">
        <IconButton label={t('search')} shortcut={shortcutLabel('K')}>
          <Search />
        </IconButton>
        <IconButton label={t('learnMore')} variant="soft" size="sm">
          <Ellipsis />
        </IconButton>
        <CopyButton content={t('recordingTitle')} />
        <CopyButton content={t('markdownSample')} markdown />
      </Sample>
    </>
  )
}
