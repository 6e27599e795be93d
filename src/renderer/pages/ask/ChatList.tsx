import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ASK_HREF, askChatHref, chatPlace, listWhen } from '@renderer/lib/ai/ask-model'
import type { ListedChatSession } from '@renderer/lib/ai/chats/local-chats'
import { useChatSessions } from '@renderer/lib/ai/chats/sessions'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useVirtualizer } from '@tanstack/react-virtual'
import { Laptop, Plus } from 'lucide-react'
import { useRef } from 'react'
import { Link } from 'react-router'
import { askWords } from './words'

const ROW_HEIGHT = 53

/** The last used first. */
export function ChatList({ openId, className }: { openId: string | undefined; className?: string }) {
  const { t } = useT(askWords)
  const { data, isLoading } = useChatSessions(getCurrentUserId())
  const sessions = data?.sessions ?? []
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: sessions.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 8,
  })

  return (
    <nav
      aria-label={t('v2AskTabChats')}
      className={cn(
        'flex w-72 shrink-0 flex-col gap-2 ps-[calc(var(--qv-gutter)-12px)] pt-5',
        '@max-5xl/page:w-60',
        className,
      )}
    >
      <Button asChild className="ms-3 shrink-0 justify-start">
        <Link to={ASK_HREF.chats} state={{ isNewChat: true }} aria-current={openId ? undefined : 'page'}>
          <Plus className="size-4" />
          {t('v2AskNewChat')}
        </Link>
      </Button>
      {data?.cloudFailed && <p className="px-3 text-small text-tx3">{t('v2AskListFailed')}</p>}
      {sessions.length === 0 && !isLoading && <p className="px-3 py-2 text-small text-tx3">{t('v2AskNoChats')}</p>}
      <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto pb-5">
        <ul className="relative" style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index, start }) => {
            const session = sessions[index]
            return (
              session && (
                <li key={session.id} className="absolute inset-x-0" style={{ top: start }}>
                  <ChatRow session={session} isOpen={session.id === openId} />
                </li>
              )
            )
          })}
        </ul>
      </div>
    </nav>
  )
}

function ChatRow({ session, isOpen }: { session: ListedChatSession; isOpen: boolean }) {
  const { t, locale } = useT(askWords)
  return (
    <Link
      to={askChatHref(session.id)}
      aria-current={isOpen ? 'page' : undefined}
      className="flex flex-col items-start rounded-control px-3 py-1.5 hover:bg-hover aria-[current]:bg-here"
    >
      <bdi className="max-w-full truncate">{session.title || t('v2AskUntitledChat')}</bdi>
      <span className="flex w-full items-center gap-2 text-small text-tx3">
        <PlaceOf session={session} />
        <span className="ms-auto shrink-0 tabular-nums">{listWhen(session.updatedAt, locale)}</span>
      </span>
    </Link>
  )
}

function PlaceOf({ session }: { session: ListedChatSession }) {
  const { t } = useT(askWords)
  const { collections } = useCollections()
  const place = chatPlace(session)
  if (place.kind === 'local') {
    return (
      <span className="flex min-w-0 items-center gap-1.5">
        <Laptop aria-hidden className="size-3.5 shrink-0" />
        <span className="truncate">{t('v2ShellOnThisComputer')}</span>
      </span>
    )
  }
  const names = {
    everything: () => t('v2AskScopeEverything'),
    collection: () => collections.find(({ id }) => id === session.projectId)?.name ?? t('v2ShellCollections'),
    recordings: () => t('v2AskRecordingCount', { count: session.sourceCount }),
  }
  return <bdi className="truncate">{names[place.kind]()}</bdi>
}
