import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { sendJson } from '@renderer/lib/cloud/client'
import { NotConfirmedError } from '@renderer/lib/cloud/confirmed'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath } from '@renderer/lib/cloud/path'
import { formatDate } from '@renderer/lib/dates'
import { explainError, logFriendlyError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { API_KEY_NAME_MAX, type ApiKey, type ApiKeysReply, type NewApiKeyReply } from '@shared/cloud/api-keys'
import { isNonEmptyText } from '@shared/json'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type FormEvent, useId, useState } from 'react'
import { SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { connectedWords } from './words'

const API_KEYS_QUERY_KEY = ['api-keys']

async function listApiKeys(): Promise<ApiKey[]> {
  return (await readList<ApiKeysReply>(apiPath`/api-keys`, 'keys')).keys
}

async function createApiKey(name: string): Promise<string> {
  const { plainKey } = await sendJson<Partial<NewApiKeyReply>>('POST', apiPath`/api-keys`, { name })
  if (!isNonEmptyText(plainKey)) throw new NotConfirmedError('The service did not return the new key')
  return plainKey
}

async function revokeApiKey(id: string): Promise<void> {
  await sendJson('DELETE', apiPath`/api-keys/${id}`)
}

export function ApiKeysCard() {
  const { t } = useT(connectedWords)
  const queries = useQueryClient()
  const { data: keys, isError } = useQuery({ queryKey: API_KEYS_QUERY_KEY, queryFn: listApiKeys, retry: false })
  const [isCreating, setCreating] = useState(false)
  const [plainKey, setPlainKey] = useState<string | null>(null)
  const [asked, setAsked] = useState<ApiKey | null>(null)
  const readAgain = () => queries.invalidateQueries({ queryKey: API_KEYS_QUERY_KEY })

  async function create(name: string): Promise<void> {
    try {
      setPlainKey(await createApiKey(name))
      setCreating(false)
      void readAgain()
      notify('success', t('integrationsKeyCreated'))
    } catch (error) {
      logFriendlyError(error, 'integrations', 'Integrations.handleCreateApiKey')
      notify('error', explainError(error, 'integrations'))
    }
  }

  const [revoke] = useBusyAction(async (id: string) => {
    try {
      await revokeApiKey(id)
      await readAgain()
      notify('success', t('integrationsKeyRevoked'))
    } catch (error) {
      logFriendlyError(error, 'integrations', 'Integrations.handleRevokeApiKey')
      notify('error', explainError(error, 'integrations'))
    }
  })

  return (
    <SettingsCard
      title={t('integrationsKeys')}
      note={t(isError && !keys ? 'integrationsUnavailable' : 'integrationsKeysNote')}
      control={keys && <Button onClick={() => setCreating(true)}>{t('integrationsKeyCreate')}</Button>}
    >
      {keys?.length === 0 && <p className="text-tx2">{t('integrationsKeyNone')}</p>}
      {keys && keys.length > 0 && (
        <SettingsRows>
          {keys.map((key) => (
            <KeyRow key={key.id} apiKey={key} onRevoke={() => setAsked(key)} />
          ))}
        </SettingsRows>
      )}
      <CreateDialog isOpen={isCreating} onOpenChange={setCreating} onCreate={create} />
      <NewKeyDialog plainKey={plainKey} onClose={() => setPlainKey(null)} />
      <ConfirmDialog
        open={asked !== null}
        onOpenChange={(isOpen) => !isOpen && setAsked(null)}
        title={t('integrationsKeyRevokeQuestion', { name: asked?.name ?? '' })}
        description={t('integrationsKeyRevokeBody')}
        confirmText={t('integrationsKeyRevoke')}
        variant="destructive"
        onConfirm={() => asked && revoke(asked.id)}
      />
    </SettingsCard>
  )
}

function KeyRow({ apiKey, onRevoke }: { apiKey: ApiKey; onRevoke(): void }) {
  const { t, locale } = useT(connectedWords)
  const { name, createdAt, lastUsedAt } = apiKey
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-48">
        <p className="wrap-anywhere font-label">
          <bdi>{name}</bdi>
        </p>
        <p className="text-small text-tx2">
          {lastUsedAt
            ? t('integrationsKeyUsed', { date: formatDate(lastUsedAt, 'date', locale) })
            : t('integrationsKeyUnused', { date: formatDate(createdAt, 'date', locale) })}
        </p>
      </div>
      <Button onClick={onRevoke}>{t('integrationsKeyRevoke')}</Button>
    </div>
  )
}

interface CreateDialogProps {
  isOpen: boolean
  onOpenChange(isOpen: boolean): void
  onCreate(name: string): Promise<void>
}

function CreateDialog({ isOpen, onOpenChange, onCreate }: CreateDialogProps) {
  const { t } = useT(connectedWords)
  return (
    <Dialog open={isOpen} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>{t('integrationsKeyCreate')}</DialogTitle>
        <CreateForm onCreate={onCreate} />
      </DialogContent>
    </Dialog>
  )
}

/** Empty whenever the dialog opens. */
function CreateForm({ onCreate }: Pick<CreateDialogProps, 'onCreate'>) {
  const { t } = useT(connectedWords)
  const id = useId()
  const [name, setName] = useState('')
  const [create, isBusy] = useBusyAction(onCreate)

  function submit(event: FormEvent) {
    event.preventDefault()
    if (name.trim()) void create(name.trim())
    else notify('error', t('integrationsKeyNameRequired'))
  }

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <div className="flex flex-col gap-2">
        <Label htmlFor={id}>{t('integrationsKeyName')}</Label>
        <Input
          id={id}
          autoComplete="off"
          maxLength={API_KEY_NAME_MAX}
          placeholder={t('integrationsKeyNamePlaceholder')}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </div>
      <Button type="submit" variant="main" className="self-end" loading={isBusy}>
        {t('integrationsKeyCreate')}
      </Button>
    </form>
  )
}

/** The only place where the key itself is ever shown. */
function NewKeyDialog({ plainKey, onClose }: { plainKey: string | null; onClose(): void }) {
  const { t } = useT(connectedWords)
  return (
    <Dialog open={plainKey !== null} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent onInteractOutside={(event) => event.preventDefault()}>
        <DialogTitle>{t('integrationsKeyNew')}</DialogTitle>
        <DialogDescription>{t('integrationsKeyOnce')}</DialogDescription>
        <div className="flex items-center gap-2">
          <code className="wrap-anywhere min-w-0 flex-1 rounded-chip bg-muted px-2.5 py-1.5 text-small">
            {plainKey}
          </code>
          <CopyButton content={plainKey} />
        </div>
        <Button className="self-end" onClick={onClose}>
          {t('integrationsKeyDone')}
        </Button>
      </DialogContent>
    </Dialog>
  )
}
