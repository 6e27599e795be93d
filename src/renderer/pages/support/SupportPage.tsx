import { HelpTabs } from '@renderer/components/help/HelpTabs'
import { BannerCard } from '@renderer/components/help/SectionHelp'
import { supportHelp } from '@renderer/components/help/sections'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { explainError } from '@renderer/lib/errors'
import { commonWords, useT, withElementAfter } from '@renderer/lib/i18n'
import { useNavigateUnlessLeft } from '@renderer/lib/navigation/use-navigate-unless-left'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import { useDraft } from '@renderer/lib/session/drafts'
import { listSupportTickets } from '@renderer/lib/support/requests'
import { type NewTicket, readSupportPrefill, SUPPORT_ROUTE } from '@renderer/lib/support/support-link'
import { useNow } from '@renderer/lib/use-now'
import type { SupportTicket, TicketCategory } from '@shared/cloud/support'
import { MINUTE } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, Plus } from 'lucide-react'
import { useId } from 'react'
import { Link, useLocation, useSearchParams } from 'react-router'
import { Conversation } from './Conversation'
import { categoryIcon, categoryLabel, EMPTY_TICKET, formatTimeAgo, sendTicket, statusLabel } from './tickets'
import { WritingBox } from './WritingBox'
import { supportWords } from './words'

const MOST_TICKETS = 500
const NEW_TICKET_HREF = `${SUPPORT_ROUTE}?new=1`

/** The person's questions to the support team. Where there is no room for both, the list or what is open. */
export default function SupportPage() {
  const { t } = useT(supportWords)
  const [params] = useSearchParams()
  const prefill = readSupportPrefill(useLocation().state)
  const openId = params.get('ticket')
  const isNew = !openId && (prefill !== null || params.has('new'))
  const isOpen = isNew || openId !== null
  const { data, isError, refetch } = useQuery({
    queryKey: queryKeys.supportTickets,
    queryFn: () => listSupportTickets({ limit: MOST_TICKETS }),
  })
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <HelpTabs section={supportHelp} />
      {!isOpen && (
        <h1 tabIndex={-1} className="sr-only">
          {t('supportTitle')}
        </h1>
      )}
      {data?.isAnswered === false && (
        <NotificationBanner
          variant="strip"
          intent="info"
          title={t('supportNobodyAnswers')}
          body={t('supportNobodyAnswersBody')}
        />
      )}
      <div className="flex min-h-0 flex-1">
        <TicketList
          tickets={data?.tickets}
          openId={openId}
          isNew={isNew}
          onRetry={isError ? refetch : undefined}
          className={isOpen ? '@max-3xl/page:hidden' : '@max-3xl/page:w-full @max-3xl/page:pe-gutter'}
        />
        <div className={cn('flex min-w-0 flex-1 flex-col', !isOpen && '@max-3xl/page:hidden')}>
          <Button
            variant="ghost"
            size="sm"
            asChild
            className="@3xl/page:hidden mt-3 ms-[calc(var(--qv-gutter)-10px)] self-start"
          >
            <Link to={SUPPORT_ROUTE}>
              <ArrowLeft className="size-3.5 rtl:-scale-x-100" />
              {t('supportTitle')}
            </Link>
          </Button>
          {openId ? (
            <Conversation key={openId} id={openId} />
          ) : isNew ? (
            <NewTicketForm key={prefill?.content} prefill={prefill} />
          ) : (
            <Welcome hasQuestions={Boolean(data?.tickets.length)} />
          )}
        </div>
      </div>
    </div>
  )
}

interface TicketListProps {
  tickets: SupportTicket[] | undefined
  openId: string | null
  isNew: boolean
  onRetry: (() => void) | undefined
  className: string
}

function TicketList({ tickets, openId, isNew, onRetry, className }: TicketListProps) {
  const { t } = useT(supportWords)
  const common = useT(commonWords)
  return (
    <nav
      aria-label={t('supportTitle')}
      className={cn(
        'flex w-72 shrink-0 flex-col gap-2 overflow-y-auto ps-[calc(var(--qv-gutter)-12px)] pt-5 pb-5',
        className,
      )}
    >
      <Button asChild className="ms-3 shrink-0 justify-start">
        <Link to={NEW_TICKET_HREF} aria-current={isNew ? 'page' : undefined}>
          <Plus className="size-4" />
          {t('supportNew')}
        </Link>
      </Button>
      {onRetry && (
        <p className="px-3 text-small text-tx2">
          {withElementAfter(
            t('supportListFailed'),
            <Button variant="link" size="sm" onClick={onRetry}>
              {common.t('tryAgain')}
            </Button>,
          )}
        </p>
      )}
      {tickets?.length === 0 && <p className="px-3 py-2 text-small text-tx3">{t('supportNone')}</p>}
      <ul>
        {tickets?.map((ticket) => (
          <li key={ticket.id}>
            <TicketRow ticket={ticket} isOpen={ticket.id === openId} />
          </li>
        ))}
      </ul>
    </nav>
  )
}

function TicketRow({ ticket, isOpen }: { ticket: SupportTicket; isOpen: boolean }) {
  const words = useT(supportWords)
  const { t, number } = words
  const now = useNow(MINUTE)
  const Icon = categoryIcon(ticket.category)
  const status = statusLabel(ticket.status)
  const unread = ticket.user_unread_count
  return (
    <Link
      to={`${SUPPORT_ROUTE}?ticket=${ticket.id}`}
      aria-current={isOpen ? 'page' : undefined}
      draggable={false}
      className="flex gap-2.5 rounded-control px-3 py-1.5 hover:bg-hover aria-[current]:bg-here"
    >
      <Icon role="img" aria-label={categoryLabel(ticket.category, words)} className="mt-0.5 size-4 shrink-0 text-tx3" />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2">
          <bdi className="min-w-0 flex-1 truncate">{ticket.subject}</bdi>
          {unread > 0 && (
            <Badge role="img" aria-label={t('supportUnread', { count: unread })}>
              {number(unread)}
            </Badge>
          )}
        </span>
        <span className="flex gap-2 text-small text-tx3 tabular-nums">
          #{ticket.ticket_number}
          <span className={status.className}>{t(status.labelKey)}</span>
          <span className="ms-auto shrink-0">
            {formatTimeAgo(ticket.last_message_at || ticket.created_at, words, now)}
          </span>
        </span>
      </span>
    </Link>
  )
}

function Welcome({ hasQuestions }: { hasQuestions: boolean }) {
  const { t } = useT(supportWords)
  return (
    <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-gutter py-6">
      <BannerCard {...supportHelp} content={supportHelp.banner} />
      {hasQuestions && <EmptyState accent title={t('supportPick')} className="m-auto" />}
    </div>
  )
}

const OFFERED_CATEGORIES: TicketCategory[] = ['question', 'bug', 'suggestion', 'other']

function NewTicketForm({ prefill }: { prefill: NewTicket | null }) {
  const words = useT(supportWords)
  const { t } = words
  const id = useId()
  const navigate = useNavigateUnlessLeft()
  const queries = useQueryClient()
  const key = `ticket ${prefill?.content ?? ''}`
  const { draft, change } = useDraft(key, { ...EMPTY_TICKET, ...prefill })
  const [send, isSending] = useBusyAction(async () => {
    try {
      const sent = await sendTicket(key, draft)
      void queries.invalidateQueries({ queryKey: queryKeys.supportTickets })
      navigate(`${SUPPORT_ROUTE}?ticket=${sent.id}`, { replace: true })
      if (sent.hasFilesLeft) notify('error', t('supportFilesLeft'), { body: t('supportFilesLeftBody') })
    } catch (error) {
      notify('error', t('supportNotSent'), { body: t('supportNotSentBody', { reason: explainError(error) }) })
    }
  })
  const categories = [...new Set([...OFFERED_CATEGORIES, draft.category])]

  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-gutter py-5">
      <div className="mx-auto flex max-w-200 flex-col gap-4">
        <h1 tabIndex={-1} className="font-strong text-lead outline-none">
          {t('supportNew')}
        </h1>
        <div className="flex flex-wrap gap-4">
          <div className="flex min-w-60 flex-1 flex-col gap-1.5">
            <Label htmlFor={`${id}-subject`}>{t('supportSubject')}</Label>
            <Input
              id={`${id}-subject`}
              dir={draft.subject ? 'auto' : undefined}
              maxLength={300}
              disabled={isSending}
              value={draft.subject}
              onChange={({ target }) => change({ subject: target.value })}
            />
          </div>
          <div className="flex w-48 flex-col gap-1.5">
            <Label htmlFor={`${id}-category`}>{t('supportCategory')}</Label>
            <Select
              value={draft.category}
              disabled={isSending}
              onValueChange={(category) => change({ category: category as TicketCategory })}
            >
              <SelectTrigger id={`${id}-category`} />
              <SelectContent>
                {categories.map((category) => (
                  <SelectItem key={category} value={category}>
                    {categoryLabel(category, words)}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
          </div>
        </div>
        <WritingBox
          draft={draft}
          change={change}
          label={t('supportContent')}
          placeholder={t('supportContentHint')}
          rows={8}
          canSend={draft.subject.trim() !== '' && draft.content.trim() !== ''}
          isSending={isSending}
          onSend={send}
        />
      </div>
    </div>
  )
}
