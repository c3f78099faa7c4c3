/*
 * Hands the article that the place already carries to the view, with no request of its own; an
 * untitled article gets the general word for news as its heading.
 */
import { text } from '../../../shared/texts'
import type { Place } from '../../core/places'
import { Activity } from '../../frame/activity'
import { fill } from '../../widgets/tell'
import { ArticleView } from './news-view'

/** Shows one article of the news. */
export class NewsActivity extends Activity<'news'> {
  readonly view = new ArticleView()

  constructor(place: Place<'news'>) {
    super(place)
    const { news } = place
    fill(this.view, { article: news, heading: news.title || text('news') })
  }
}
