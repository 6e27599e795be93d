import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Label } from '@renderer/components/ui/Label'
import { Radio, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { commonWords, type Translator, useT } from '@renderer/lib/i18n'
import type { ImportMode, PromptExportItem } from '@shared/cloud/prompts'
import { isNonEmptyText, isRecord } from '@shared/json'
import { useId, useRef, useState } from 'react'
import { promptWords } from './words'

const NEEDED_FIELDS = ['name', 'displayName', 'task', 'templateRaw'] as const

interface ImportPromptsModalProps {
  /** Resolves with whether they were imported. */
  onImport(prompts: PromptExportItem[], mode: ImportMode): Promise<boolean>
  isImporting: boolean
  onClose(): void
}

export function ImportPromptsModal({ onImport, isImporting, onClose }: ImportPromptsModalProps) {
  const { t } = useT(promptWords)
  const common = useT(commonWords)
  const id = useId()
  const picker = useRef<HTMLInputElement>(null)
  const [prompts, setPrompts] = useState<PromptExportItem[] | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [mode, setMode] = useState<ImportMode>('merge')

  async function read(file: File | undefined) {
    if (!file) return
    const outcome = await readPromptFile(file, t)
    setPrompts(typeof outcome === 'string' ? null : outcome)
    setError(typeof outcome === 'string' ? outcome : null)
  }

  return (
    <Dialog open onOpenChange={() => !isImporting && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('promptImportTitle')}</DialogTitle>
          <DialogDescription>{t('promptImportBody')}</DialogDescription>
        </DialogHeader>
        <input
          ref={picker}
          type="file"
          accept=".json"
          aria-label={t('promptImportChoose')}
          hidden
          onChange={({ target }) => {
            void read(target.files?.[0])
            // The same file can be chosen again after it was mended.
            target.value = ''
          }}
        />
        {error && <Alert variant="destructive">{error}</Alert>}
        {prompts && (
          <>
            <p>{t('promptImportFound', { count: prompts.length })}</p>
            <div>
              <p id={id} className="mb-2 text-small text-tx2">
                {t('promptImportMode')}
              </p>
              <RadioGroup aria-labelledby={id} value={mode} onValueChange={setMode} className="flex flex-col gap-2.5">
                {(['merge', 'replace'] as const).map((each) => (
                  <Label key={each} className="flex items-center gap-2.5 font-text text-ui">
                    <Radio value={each} />
                    {t(each === 'merge' ? 'promptImportMerge' : 'promptImportReplace')}
                  </Label>
                ))}
              </RadioGroup>
            </div>
          </>
        )}
        <DialogFooter>
          <Button variant="ghost" disabled={isImporting} onClick={onClose}>
            {common.t('cancel')}
          </Button>
          <Button variant={prompts ? 'soft' : 'main'} disabled={isImporting} onClick={() => picker.current?.click()}>
            {t('promptImportChoose')}
          </Button>
          {prompts && (
            <Button
              variant="main"
              loading={isImporting}
              onClick={async () => {
                if (await onImport(prompts, mode)) onClose()
              }}
            >
              {t('promptImportRun')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** The prompts of an exported file, or what is wrong with it. */
export async function readPromptFile(
  file: File,
  t: Translator<typeof promptWords>['t'],
): Promise<PromptExportItem[] | string> {
  if (!file.name.endsWith('.json')) return t('promptImportNotJson')
  let data: unknown
  try {
    data = JSON.parse(await file.text())
  } catch {
    return t('promptImportParseFailed')
  }
  if (!isRecord(data) || !Array.isArray(data.prompts)) return t('promptImportMissingArray')
  const isComplete = (item: unknown) => isRecord(item) && NEEDED_FIELDS.every((field) => isNonEmptyText(item[field]))
  const lacking = data.prompts.filter((item) => !isComplete(item)).length
  return lacking > 0 ? t('promptImportInvalid', { count: lacking, fields: NEEDED_FIELDS.join(', ') }) : data.prompts
}
