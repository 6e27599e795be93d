import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { Radio, RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Switch } from '@renderer/components/ui/Switch'
import { Textarea } from '@renderer/components/ui/Textarea'
import { useT } from '@renderer/lib/i18n'
import { handleMarkdownShortcut } from '@renderer/lib/markdown/shortcuts'
import { Cloud, Laptop } from 'lucide-react'
import { useId, useState } from 'react'
import { kitPageWords } from '../words'
import { Sample } from './Sample'

export function FieldSamples() {
  const { t } = useT(kitPageWords)
  const id = useId()
  const [note, setNote] = useState('')
  const [language, setLanguage] = useState('en_uk')
  const [place, setPlace] = useState('computer')
  const [isTicked, setTicked] = useState(false)

  return (
    <>
      <Sample caption="fields" stacked>
        <Label htmlFor={id}>{t('name')}</Label>
        <Input id={id} placeholder={t('recordingTitle')} />
        <Input aria-label={t('name')} aria-invalid defaultValue={t('recordingTitle')} />
        <p className="text-bad text-small">{t('nameTaken')}</p>
        <Input aria-label={t('name')} placeholder={t('name')} disabled />
      </Sample>
      <Sample caption="longText" stacked>
        <Textarea
          aria-label={t('longText')}
          placeholder={t('notePlaceholder')}
          value={note}
          onChange={(event) => setNote(event.target.value)}
          onKeyDown={(event) => handleMarkdownShortcut(event, note, setNote)}
        />
      </Sample>
      <Sample caption="spokenLanguage" stacked>
        <LanguageSelect aria-label={t('spokenLanguage')} value={language} onChange={setLanguage} />
      </Sample>
      <Sample caption="toggles">
        <Switch aria-label={t('showSpeakers')} />
        <Switch aria-label={t('showSpeakers')} defaultChecked />
        <Switch aria-label={t('showSpeakers')} defaultChecked disabled className="me-4" />
        <Checkbox aria-label={t('showSpeakers')} checked={isTicked} onCheckedChange={setTicked} />
        <Checkbox aria-label={t('showSpeakers')} checked={!isTicked} onCheckedChange={(isOn) => setTicked(!isOn)} />
        <Checkbox aria-label={t('showSpeakers')} checked="indeterminate" />
        <Checkbox aria-label={t('showSpeakers')} checked disabled className="me-4" />
        <RadioGroup aria-label={t('kept')} value={place} onValueChange={setPlace} className="flex gap-2">
          <Radio aria-label={t('thisComputer')} value="computer" />
          <Radio aria-label={t('cloud')} value="cloud" />
        </RadioGroup>
      </Sample>
      <Sample caption="choiceWithReason" stacked>
        <RadioGroup aria-label={t('kept')} value={place} onValueChange={setPlace} className="grid grid-cols-2 gap-2">
          <RadioCard value="computer">
            <span className="flex items-center gap-2 font-label">
              <Laptop />
              {t('thisComputer')}
            </span>
            <span className="mt-1 text-small text-tx2">{t('thisComputerReason')}</span>
          </RadioCard>
          <RadioCard value="cloud">
            <span className="flex items-center gap-2 font-label">
              <Cloud />
              {t('cloud')}
            </span>
            <span className="mt-1 text-small text-tx2">{t('cloudReason')}</span>
          </RadioCard>
        </RadioGroup>
      </Sample>
    </>
  )
}
