import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { useT } from '@renderer/lib/i18n'
import { TEMPLATE_LIMITS, type TemplateSection } from '@shared/cloud/templates'
import { ArrowUp, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { templateWords } from './words'

type KeyedSection = TemplateSection & { key: string }

export function withKey(section: TemplateSection): KeyedSection {
  return { ...section, key: crypto.randomUUID() }
}

interface SectionFieldsProps {
  sections: KeyedSection[]
  onChange: (sections: KeyedSection[]) => void
}

export function SectionFields({ sections, onChange }: SectionFieldsProps) {
  const { t } = useT(templateWords)
  const [addedKey, setAddedKey] = useState<string>()

  function add() {
    const section = withKey({ heading: '', description: '' })
    setAddedKey(section.key)
    onChange([...sections, section])
  }

  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className="mb-1.5 font-label text-small">{t('mtgTemplateSections')}</legend>
      {sections.map((section, index) => {
        const number = index + 1
        const others = sections.toSpliced(index, 1)
        return (
          <div key={section.key} className="grid grid-cols-[2fr_3fr_auto_auto] items-center gap-1.5">
            <Input
              dir="auto"
              autoFocus={section.key === addedKey}
              aria-label={t('mtgTemplateHeading', { number })}
              placeholder={t('mtgTemplateHeading', { number })}
              maxLength={TEMPLATE_LIMITS.name}
              value={section.heading}
              onChange={({ target }) => onChange(sections.with(index, { ...section, heading: target.value }))}
            />
            <Input
              dir="auto"
              aria-label={t('mtgTemplateDescription')}
              placeholder={t('mtgTemplateDescription')}
              maxLength={TEMPLATE_LIMITS.text}
              value={section.description}
              onChange={({ target }) => onChange(sections.with(index, { ...section, description: target.value }))}
            />
            <IconButton
              size="sm"
              label={t('mtgTemplateMoveSection', { number })}
              disabled={index === 0}
              onClick={() => onChange(others.toSpliced(index - 1, 0, section))}
            >
              <ArrowUp />
            </IconButton>
            <IconButton size="sm" label={t('mtgTemplateRemoveSection', { number })} onClick={() => onChange(others)}>
              <X />
            </IconButton>
          </div>
        )
      })}
      <Button size="sm" className="self-start" disabled={sections.length >= TEMPLATE_LIMITS.sections} onClick={add}>
        <Plus />
        {t('mtgTemplateAddSection')}
      </Button>
    </fieldset>
  )
}
