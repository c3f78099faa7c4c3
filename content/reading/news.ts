import type { Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { checkSections, parsePage, propertyOf, type Section } from './pages'

const newsFile = 'news.md'

/** Reads and checks the news, which have a section for each article. */
export function readNews(files: Files, mistakes: Mistakes): Section[] {
  const news = parsePage(newsFile, files.get(newsFile) ?? '', ['date', 'picture'], mistakes)
  for (const article of news) {
    if (Number.isNaN(dateOf(article))) {
      mistakes.add(newsFile, article.line, 'an article needs a line "date: 2026-01-31"')
    }
  }
  checkSections(newsFile, news, files, mistakes)
  return news
}

/** Articles are dated 8:00 UTC. */
export const dateOf = (article: Section) => Date.parse(`${propertyOf(article, 'date')}T08:00Z`)
