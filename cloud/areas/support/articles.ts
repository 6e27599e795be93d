import type { Store } from '@cloud/store/store'
import type { KBArticle } from '@shared/cloud/support'
import { foldAccents } from '@shared/text/fold'

const files = import.meta.glob<string>('./articles/*/*.md', { query: '?raw', import: 'default', eager: true })

/** The folder of an article is its category, its file name the slug, and its first line the title. */
const ARTICLES: KBArticle[] = Object.entries(files).map(([path, text]) => {
  const [, , category = '', file = ''] = path.split('/')
  const slug = file.replace(/\.md$/, '')
  const [heading = '', ...lines] = text.split('\n')
  return { id: slug, slug, title: heading.replace(/^# /, ''), category, content: lines.join('\n').trim() }
})

interface ArticleFilter {
  search?: string
  category?: string
}

/** A search finds the articles that have each of its words. Those with one in their title come first. */
export function findArticles({ search = '', category }: ArticleFilter): KBArticle[] {
  const words = foldAccents(search).split(/\s+/).filter(Boolean)
  const hasAll = (text: string) => words.every((word) => foldAccents(text).includes(word))
  const hasAnyInTitle = ({ title }: KBArticle) => words.some((word) => foldAccents(title).includes(word))
  return ARTICLES.filter((article) => !category || article.category === category)
    .filter(({ title, content }) => hasAll(`${title} ${content}`))
    .sort((a, b) => Number(hasAnyInTitle(b)) - Number(hasAnyInTitle(a)))
}

export function getArticle(id: string): KBArticle | undefined {
  return ARTICLES.find((article) => article.id === id)
}

/** Only a person's latest answer is kept. */
export function rateArticle(store: Store, userId: string, articleId: string, isHelpful: boolean): void {
  const sql =
    'INSERT OR REPLACE INTO article_ratings (user_id, article_id, is_helpful, rated_at) VALUES (?, ?, ?, now())'
  store.run(sql, userId, articleId, Number(isHelpful))
}
