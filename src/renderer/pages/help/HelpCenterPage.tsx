import { HelpTabs } from '@renderer/components/help/HelpTabs'
import { BannerCard, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { helpCenterHelp } from '@renderer/components/help/sections'
import { accentColour, accentShade } from '@renderer/components/page/PageIcon'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { ELEVATION } from '@renderer/components/ui/elevation'
import { Input } from '@renderer/components/ui/Input'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useEscapeToGoBack } from '@renderer/lib/navigation/use-escape-to-go-back'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { listKBArticles } from '@renderer/lib/support/requests'
import { SUPPORT_ROUTE } from '@renderer/lib/support/support-link'
import { useSettled } from '@renderer/lib/use-settled'
import type { KBArticle } from '@shared/cloud/support'
import { useQuery } from '@tanstack/react-query'
import { BookOpen, PenLine, Search } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ArticleReader } from './ArticleReader'
import {
  CATEGORY_CONFIG,
  CATEGORY_KEYS,
  type CategoryKey,
  estimateReadTime,
  findArticle,
  getCategoryConfig,
  helpReaderBeside,
  resolveCategory,
} from './articles'
import { helpCenterWords } from './words'

const MOST_ARTICLES = 500
const TYPING_PAUSE_MS = 250

/** The article and the category stand in the address, so that a link and Back lead there. */
export default function HelpCenterPage() {
  const { t } = useT(helpCenterWords)
  const { width, ref } = useOwnWidth()
  const isBeside = helpReaderBeside(width)
  const [params] = useSearchParams()
  const goTo = useGoTo()
  const slug = params.get('article')
  const category = params.get('category')
  const [search, setSearch] = useState('')
  const isSearching = search.trim() !== ''
  const list = useArticles('')
  const article = slug && list.data ? findArticle(list.data, slug) : undefined
  const isAlone = Boolean(slug) && !isBeside
  const listHref = category ? `/help?category=${category}` : '/help'
  useEscapeToGoBack(() => isAlone && goTo(listHref))
  const title = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    if (!isAlone) takeLostFocus(title.current)
  }, [isAlone])

  function articleHref({ slug }: KBArticle): string {
    const query = new URLSearchParams({ ...(category && { category }), article: slug })
    return `/help?${query}`
  }

  const reader = article ? (
    <ArticleReader key={article.id} listed={article} backTo={isBeside ? null : listHref} />
  ) : (
    slug && <MissingArticle isLoading={list.isLoading} isFailed={list.isError} onRetry={list.refetch} />
  )
  return (
    <div ref={ref} className="flex min-h-0 flex-1 flex-col">
      <HelpTabs section={helpCenterHelp} />
      <div className="flex min-h-0 flex-1">
        <div
          className={cn(
            'min-h-0 overflow-y-auto px-gutter py-6',
            isBeside ? 'w-140 shrink-0 border-e' : 'flex-1',
            isAlone && 'hidden',
          )}
        >
          <div className="mx-auto flex max-w-295 flex-col gap-6">
            <div>
              <h1 ref={title} tabIndex={-1} className="font-strong text-title outline-none">
                {t('helpCenterTitle')}
              </h1>
              <SearchBox value={search} onChange={setSearch} />
            </div>
            <BannerCard {...helpCenterHelp} content={helpCenterHelp.banner} className="mb-0" />
            {!isSearching && list.data && <Categories articles={list.data} category={category} />}
            <div className="flex flex-wrap gap-x-15 gap-y-6">
              <div className="min-w-0 flex-[2_1_480px]">
                {isSearching ? (
                  <FoundArticles search={search} hrefOf={articleHref} openId={article?.id} />
                ) : (
                  <ListedArticles list={list} category={category} hrefOf={articleHref} openId={article?.id} />
                )}
              </div>
              <AskSupport />
            </div>
          </div>
        </div>
        {(isBeside || isAlone) && (
          <div key={slug} className="min-h-0 min-w-0 flex-1 overflow-y-auto px-gutter py-6">
            {reader || <ReaderEmpty />}
          </div>
        )}
      </div>
    </div>
  )
}

/** In the application's language. */
function useArticles(search: string) {
  const { lang } = useT(helpCenterWords)
  return useQuery({
    queryKey: ['help-articles', lang, search],
    queryFn: async () => (await listKBArticles({ search, limit: MOST_ARTICLES })).articles,
  })
}

function SearchBox({ value, onChange }: { value: string; onChange(value: string): void }) {
  const { t } = useT(helpCenterWords)
  return (
    <div className="relative mt-3.5 max-w-140">
      <Search aria-hidden className="pointer-events-none absolute inset-y-0 start-4 my-auto size-4.5 text-tx2" />
      <Input
        type="search"
        aria-label={t('helpCenterSearch')}
        placeholder={t('helpCenterSearch')}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="h-11 rounded-row ps-11"
      />
    </div>
  )
}

interface ArticleLinks {
  hrefOf(article: KBArticle): string
  openId: string | undefined
}

function FoundArticles({ search, ...links }: ArticleLinks & { search: string }) {
  const { t } = useT(helpCenterWords)
  const settled = useSettled(search.trim(), TYPING_PAUSE_MS)
  const { data, isError, refetch } = useArticles(settled ?? '')
  if (!data && isError) return <ListFailed onRetry={refetch} />
  if (!data || settled === null) return <Skeleton className="h-40" />
  return (
    <section aria-live="polite">
      <h2 className="mb-1.5 font-strong text-head">{t('helpCenterFound', { count: data.length })}</h2>
      {data.length > 0 ? (
        <ArticleRows articles={data} {...links} />
      ) : (
        <p className="text-tx2">{t('helpCenterNothingFound')}</p>
      )}
    </section>
  )
}

function ListedArticles({
  list,
  category,
  ...links
}: ArticleLinks & { list: ReturnType<typeof useArticles>; category: string | null }) {
  const { t } = useT(helpCenterWords)
  if (!list.data && list.isError) return <ListFailed onRetry={list.refetch} />
  if (!list.data) return <Skeleton className="h-60" />
  const keys = category ? [resolveCategory(category)] : CATEGORY_KEYS
  return (
    <section>
      <h2 className="mb-1.5 font-strong text-head">
        {t(category ? getCategoryConfig(category).labelKey : 'helpCenterAllArticles')}
      </h2>
      <ArticleRows articles={keys.flatMap((key) => articlesIn(key, list.data))} {...links} />
    </section>
  )
}

function Categories({ articles, category }: { articles: KBArticle[]; category: string | null }) {
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-3">
      {CATEGORY_KEYS.map((key) => (
        <li key={key}>
          <CategoryCard category={key} count={articlesIn(key, articles).length} isOpen={key === category} />
        </li>
      ))}
    </ul>
  )
}

function articlesIn(key: CategoryKey, articles: KBArticle[]): KBArticle[] {
  return articles.filter(({ category }) => resolveCategory(category) === key)
}

/** A second click shows all articles again. */
function CategoryCard({ category, count, isOpen }: { category: CategoryKey; count: number; isOpen: boolean }) {
  const { t } = useT(helpCenterWords)
  const { icon: Icon, accent, labelKey } = CATEGORY_CONFIG[category]
  return (
    <Link
      to={isOpen ? '/help' : `/help?category=${category}`}
      aria-current={isOpen || undefined}
      draggable={false}
      className={cn(ELEVATION[1], 'group relative flex gap-3.5 rounded-card p-4 aria-[current]:bg-here')}
    >
      <span
        aria-hidden
        className="absolute inset-0 rounded-card opacity-0 transition group-hover:opacity-100"
        style={accentShade(accent)}
      />
      <Icon aria-hidden className="relative mt-0.5 size-4.5 shrink-0" style={{ color: accentColour(accent) }} />
      <span className="relative min-w-0">
        <span className="block font-label">{t(labelKey)}</span>
        <span className="text-small text-tx2">{t('helpCenterArticleCount', { count })}</span>
      </span>
    </Link>
  )
}

function ArticleRows({ articles, hrefOf, openId }: ArticleLinks & { articles: KBArticle[] }) {
  const { t } = useT(helpCenterWords)
  return (
    <ul className="-mx-3">
      {articles.map((article) => (
        <li key={article.id}>
          <Link
            to={hrefOf(article)}
            aria-current={article.id === openId || undefined}
            draggable={false}
            className="flex min-h-10 items-center justify-between gap-4 rounded-control px-3 py-2 hover:bg-hover aria-[current]:bg-here"
          >
            <bdi>{article.title}</bdi>
            <span className="shrink-0 text-small text-tx2 tabular-nums">
              {t('helpCenterMinutes', { count: estimateReadTime(article.content) })}
            </span>
          </Link>
        </li>
      ))}
    </ul>
  )
}

function AskSupport() {
  const { t } = useT(helpCenterWords)
  return (
    <section className="flex-[1_1_240px]">
      <h2 className="font-strong text-head">{t('helpCenterAskTitle')}</h2>
      <p className="mt-1 mb-3 text-tx2">{t('helpCenterAskBody')}</p>
      <Button asChild>
        <Link to={`${SUPPORT_ROUTE}?new=1`}>
          <PenLine className="size-4" />
          {t('helpCenterAsk')}
        </Link>
      </Button>
    </section>
  )
}

function ListFailed({ onRetry }: { onRetry(): void }) {
  const { t } = useT(helpCenterWords)
  const common = useT(commonWords)
  const { open } = useSectionHelp(helpCenterHelp)
  const action: ReactNode = (
    <>
      <Button onClick={onRetry}>{common.t('tryAgain')}</Button>
      <Button variant="ghost" onClick={open}>
        {t('helpCenterShortHelp')}
      </Button>
    </>
  )
  return <EmptyState title={t('helpCenterFailed')} description={t('helpCenterFailedBody')} action={action} />
}

function MissingArticle({ isLoading, isFailed, onRetry }: { isLoading: boolean; isFailed: boolean; onRetry(): void }) {
  const { t } = useT(helpCenterWords)
  if (isLoading) return <Skeleton className="h-60" />
  if (isFailed) return <ListFailed onRetry={onRetry} />
  const action = (
    <Button asChild>
      <Link to="/help">{t('helpCenterAllArticles')}</Link>
    </Button>
  )
  return <EmptyState title={t('helpCenterNotFound')} description={t('helpCenterNotFoundBody')} action={action} />
}

function ReaderEmpty() {
  const { t } = useT(helpCenterWords)
  return (
    <div className="flex h-full flex-col items-center justify-center gap-3 text-tx2">
      <BookOpen aria-hidden className="size-8 text-line2" />
      {t('helpCenterPickArticle')}
    </div>
  )
}
