import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Textarea } from '@renderer/components/ui/Textarea'
import { promptCategoryLabel, useCreatePrompt, useUpdatePrompt } from '@renderer/lib/ai/prompts'
import { explainError } from '@renderer/lib/errors'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { useDraft } from '@renderer/lib/session/drafts'
import { useNotifyIfClosed } from '@renderer/lib/session/use-notify-if-closed'
import {
  PROMPT_CATEGORIES,
  PROMPT_NAME,
  PROMPT_NAME_MAX,
  type Prompt,
  type PromptCreateInput,
  type PromptParts,
  type PromptWizardReply,
} from '@shared/cloud/prompts'
import { errorCode } from '@shared/errors'
import { buildRawTemplate, INPUT_PLACEHOLDER, parseRawTemplate } from '@shared/text/prompt-template'
import { type ComponentProps, useId, useState } from 'react'
import { promptWords } from './words'

type Mode = 'structured' | 'raw'
type Fields = Required<Omit<PromptCreateInput, 'isFavorite'>>
type Key = MessageKey<typeof promptWords>
type Errors = Partial<Record<'name' | 'displayName' | 'task' | 'templateRaw', Key>>

const PARTS = [
  ['task', 'promptPartTask'],
  ['role', 'promptPartRole'],
  ['context', 'promptPartContext'],
  ['outputFormat', 'promptPartOutputFormat'],
  ['constraints', 'promptPartConstraints'],
] as const

const NO_CATEGORY = 'none'

interface PromptEditorProps {
  /** Without it the prompt is a new one. */
  prompt?: Prompt
  /** What the wizard made of a request. */
  written?: PromptWizardReply
  /** It was saved, or is not wanted. */
  onDone?(): void
  onClose(): void
}

export function PromptEditor({ prompt, written, onDone, onClose }: PromptEditorProps) {
  const { t } = useT(promptWords)
  const common = useT(commonWords)
  const create = useCreatePrompt()
  const update = useUpdatePrompt()
  const stored = fieldsOf(prompt ?? written?.structured)
  const { draft, change, drop } = useDraft(`prompt ${prompt?.id ?? (written ? 'written' : 'new')}`, {
    ...stored,
    tagText: stored.tags.join(', '),
  })
  const { tagText, ...fields } = draft
  const [mode, setMode] = useState<Mode>(isWrittenAsOneText(fields) ? 'raw' : 'structured')
  const [errors, setErrors] = useState<Errors>({})
  const [form, notifyIfClosed] = useNotifyIfClosed<HTMLFormElement>()
  const isSaving = create.isPending || update.isPending
  const failure: unknown = create.error ?? update.error

  function close() {
    drop()
    onDone?.()
    onClose()
  }

  function changeMode(next: Mode) {
    if (next === 'structured') change(partsOf(fields))
    else if (!fields.templateRaw.trim()) change({ templateRaw: buildRawTemplate(trimmed(fields)) })
    setMode(next)
  }

  async function save() {
    const problems = validatePrompt(fields, mode)
    setErrors(problems)
    if (Object.keys(problems).length > 0 || isSaving) return
    const own = { ...trimmed(fields), tags: tagText.split(',').flatMap((tag) => tag.trim() || []) }
    const input = { ...own, ...(mode === 'raw' ? { task: '' } : { templateRaw: '' }) }
    try {
      if (prompt) await update.mutateAsync({ id: prompt.id, ...input })
      else await create.mutateAsync(withoutEmpty(input))
      close()
    } catch (error) {
      console.error('Failed to save prompt:', error)
      notifyIfClosed(t('promptEditorSaveFailed'))
    }
  }

  const textField = (name: keyof Fields & keyof Errors, label: Key, props: ComponentProps<typeof Input> = {}) => (
    <Field label={t(label)} error={errors[name] && t(errors[name], { max: PROMPT_NAME_MAX })}>
      {(field) => (
        <Input
          {...field}
          {...props}
          value={String(fields[name])}
          onChange={({ target }) => change({ [name]: target.value })}
        />
      )}
    </Field>
  )
  return (
    <Dialog open onOpenChange={() => !isSaving && onClose()}>
      <DialogContent className="max-w-160 overflow-hidden" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t(prompt ? 'promptEditorEdit' : 'promptEditorNew')}</DialogTitle>
        </DialogHeader>
        <form
          ref={form}
          noValidate
          className="flex min-h-0 flex-1 flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            void save()
          }}
        >
          {written && written.suggestions.length > 0 && (
            <Alert>
              {t('promptWizardSuggestions')} {written.suggestions.join(' ')}
            </Alert>
          )}
          <div className="-m-1 flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-1">
            <div className="grid grid-cols-2 items-start gap-4">
              {textField('displayName', 'promptEditorDisplayName', { autoFocus: true, dir: 'auto', maxLength: 200 })}
              {textField('name', 'promptEditorName', { placeholder: t('promptEditorNameHint'), spellCheck: false })}
            </div>
            <Field label={t('promptEditorDescription')}>
              {(field) => (
                <Input
                  {...field}
                  dir="auto"
                  value={fields.description}
                  onChange={({ target }) => change({ description: target.value })}
                />
              )}
            </Field>
            <SegmentedControl
              aria-label={t('promptEditorMode')}
              value={mode}
              onValueChange={changeMode}
              className="self-start"
            >
              <Segment value="structured">{t('promptEditorStructured')}</Segment>
              <Segment value="raw">{t('promptEditorRaw')}</Segment>
            </SegmentedControl>
            {mode === 'raw' ? (
              <Field label={t('promptPartTemplate')} error={errors.templateRaw && t(errors.templateRaw)}>
                {(field) => (
                  <Textarea
                    {...field}
                    dir="auto"
                    className="min-h-60"
                    value={fields.templateRaw}
                    onChange={({ target }) => change({ templateRaw: target.value })}
                  />
                )}
              </Field>
            ) : (
              PARTS.map(([part, label]) => (
                <Field key={part} label={t(label)} error={part === 'task' && errors.task && t(errors.task)}>
                  {(field) => (
                    <Textarea
                      {...field}
                      dir="auto"
                      className="field-sizing-content max-h-60 min-h-14"
                      value={fields[part]}
                      // The one text is made anew from the parts, or it would still say the old ones.
                      onChange={({ target }) => change({ [part]: target.value, templateRaw: '' })}
                    />
                  )}
                </Field>
              ))
            )}
            <p className="-mt-2 text-small text-tx3">
              {t('promptEditorInputHint', { placeholder: INPUT_PLACEHOLDER })}
            </p>
            <div className="grid grid-cols-2 items-start gap-4">
              <Field label={t('promptEditorCategory')}>
                {(field) => (
                  <Select
                    value={fields.category || NO_CATEGORY}
                    onValueChange={(category) => change({ category: category === NO_CATEGORY ? '' : category })}
                  >
                    <SelectTrigger {...field} />
                    <SelectContent>
                      <SelectItem value={NO_CATEGORY}>{t('promptEditorNoCategory')}</SelectItem>
                      {categoriesWith(fields.category).map((category) => (
                        <SelectItem key={category} value={category}>
                          {promptCategoryLabel(category, t)}
                        </SelectItem>
                      ))}
                    </SelectContent>
                  </Select>
                )}
              </Field>
              <Field label={t('promptEditorTags')}>
                {(field) => (
                  <Input
                    {...field}
                    dir="auto"
                    value={tagText}
                    onChange={({ target }) => change({ tagText: target.value })}
                  />
                )}
              </Field>
            </div>
          </div>
          {Boolean(failure) && (
            <Alert variant="destructive">
              {errorCode(failure) === 'NAME_TAKEN' ? explainError(failure) : t('promptEditorSaveFailed')}
            </Alert>
          )}
          <DialogFooter>
            <Button variant="ghost" disabled={isSaving} onClick={close}>
              {common.t('cancel')}
            </Button>
            <Button type="submit" variant="main" loading={isSaving}>
              {t('promptEditorSave')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

interface FieldProps {
  label: string
  error?: string | false
  children(field: { id: string; 'aria-invalid': boolean; 'aria-describedby'?: string }): React.ReactNode
}

function Field({ label, error, children }: FieldProps) {
  const id = useId()
  return (
    <div className="grid gap-1.5">
      <Label htmlFor={id}>{label}</Label>
      {children({ id, 'aria-invalid': Boolean(error), ...(error && { 'aria-describedby': `${id}-error` }) })}
      {error && (
        <p id={`${id}-error`} role="alert" className="text-bad text-small">
          {error}
        </p>
      )}
    </div>
  )
}

/** The first rule that each field breaks. The half that is written in the other mode is not looked at. */
export function validatePrompt({ name, displayName, task, templateRaw }: Fields, mode: Mode): Errors {
  const rules: [keyof Errors, boolean, Key][] = [
    ['name', name.trim() === '', 'promptEditorNameRequired'],
    ['name', !PROMPT_NAME.test(name), 'promptEditorNameChars'],
    ['name', name.length > PROMPT_NAME_MAX, 'promptEditorNameLength'],
    ['displayName', displayName.trim() === '', 'promptEditorDisplayNameRequired'],
    ['task', mode === 'structured' && task.trim() === '', 'promptEditorTaskRequired'],
    ['templateRaw', mode === 'raw' && templateRaw.trim() === '', 'promptEditorTemplateRequired'],
  ]
  const errors: Errors = {}
  for (const [field, isBroken, key] of rules) if (isBroken) errors[field] ??= key
  return errors
}

function fieldsOf(prompt: Partial<Prompt> = {}): Fields {
  const text = (value: string | null | undefined) => value ?? ''
  return {
    name: text(prompt.name),
    displayName: text(prompt.displayName),
    description: text(prompt.description),
    category: text(prompt.category),
    tags: prompt.tags ?? [],
    role: text(prompt.role),
    context: text(prompt.context),
    task: text(prompt.task),
    outputFormat: text(prompt.outputFormat),
    constraints: text(prompt.constraints),
    templateRaw: text(prompt.templateRaw),
  }
}

/** Whether the one text says anything else than the parts do. It is what the prompt sends. */
function isWrittenAsOneText(fields: Fields): boolean {
  const template = fields.templateRaw.trim()
  return template !== '' && template !== buildRawTemplate(fields)
}

/** A text without headings is the task, unless there is one. */
function partsOf({ task, templateRaw }: Fields): PromptParts {
  const parts = parseRawTemplate(templateRaw)
  return Object.keys(parts).length > 0 || task.trim() ? parts : { task: templateRaw }
}

function trimmed(fields: Fields): Fields {
  const entries = Object.entries(fields).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() : value,
  ])
  return Object.fromEntries(entries)
}

/** A new prompt leaves out what is empty. An old one sends it, or the old text would stay. */
function withoutEmpty({ name, displayName, task, templateRaw, ...optional }: Fields): PromptCreateInput {
  const given = Object.entries(optional).filter(([, value]) => value.length > 0)
  return { name, displayName, task, templateRaw, ...Object.fromEntries(given) }
}

/** A prompt may come with a category that is not ours. */
function categoriesWith(own: string): string[] {
  return [...new Set([...PROMPT_CATEGORIES, ...(own ? [own.toLowerCase()] : [])])]
}
