import { createHash } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { KBArticle } from '@shared/cloud/support'
import { defineWords } from '@shared/messages/define'
import { foldAccents } from '@shared/text/fold'

const files = import.meta.glob<string>('./articles/*/*.md', { query: '?raw', import: 'default', eager: true })

/** What an article says in two braces is typed like that, and is no value of a message. */
const BRACES = { input: '{{INPUT}}' }

const toMessage = (line: string) => line.replaceAll(BRACES.input, '{input}')

/** A line keeps its translation when others change. */
const keyOf = (line: string) => createHash('sha256').update(line).digest('hex').slice(0, 10)

const linesWithWords = Object.values(files).flatMap((text) => text.split('\n').filter((line) => /\w/.test(line)))

export const articleWords = defineWords(
  'article',
  Object.fromEntries(linesWithWords.map((line) => [keyOf(line), toMessage(line)])),
)

type ArticleText = (key: string, values: typeof BRACES) => string

/** The folder of an article is its category, its file name the slug, and its first line the title. */
function listArticles(t: ArticleText): KBArticle[] {
  return Object.entries(files).map(([path, text]) => {
    const [, , category = '', file = ''] = path.split('/')
    const slug = file.replace(/\.md$/, '')
    const [heading = '', ...lines] = text
      .split('\n')
      .map((line) => (keyOf(line) in articleWords.messages ? t(keyOf(line), BRACES) : line))
    return { id: slug, slug, title: heading.replace(/^# /, ''), category, content: lines.join('\n').trim() }
  })
}

interface ArticleFilter {
  search?: string
  category?: string
}

/** A search finds the articles that have most of its words: first those with more of them, then by their title. */
export function findArticles(t: ArticleText, { search = '', category }: ArticleFilter): KBArticle[] {
  const words = foldAccents(search).split(/\s+/).filter(Boolean)
  const wordsIn = (text: string) => words.filter((word) => foldAccents(text).includes(word)).length
  return listArticles(t)
    .filter((article) => !category || article.category === category)
    .map((article) => ({ article, found: wordsIn(`${article.title} ${article.content}`) }))
    .filter(({ found }) => found === words.length || found > words.length / 2)
    .sort((a, b) => b.found - a.found || wordsIn(b.article.title) - wordsIn(a.article.title))
    .map(({ article }) => article)
}

export function getArticle(t: ArticleText, id: string): KBArticle | undefined {
  return listArticles(t).find((article) => article.id === id)
}

/** Only a person's latest answer is kept. */
export function rateArticle(store: Store, userId: string, articleId: string, isHelpful: boolean): void {
  const sql =
    'INSERT OR REPLACE INTO article_ratings (user_id, article_id, is_helpful, rated_at) VALUES (?, ?, ?, now())'
  store.run(sql, userId, articleId, Number(isHelpful))
}
