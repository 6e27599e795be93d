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

/** A search finds the articles that have each of its words, those first that have most of them in their title. */
export function findArticles({ search = '', category }: ArticleFilter): KBArticle[] {
  const words = foldAccents(search).split(/\s+/).filter(Boolean)
  const wordsIn = (text: string) => words.filter((word) => foldAccents(text).includes(word)).length
  return ARTICLES.filter((article) => !category || article.category === category)
    .filter(({ title, content }) => wordsIn(`${title} ${content}`) === words.length)
    .sort((a, b) => wordsIn(b.title) - wordsIn(a.title))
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
