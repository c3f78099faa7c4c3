/*
 * Gives the view a listing of the news and opens the article it reports, passing this list as
 * `previous` so that the way back leads here.
 */
import { goTo } from '../../core/places'
import { newsList } from '../../data/content/classes'
import { Activity } from '../../frame/activity'
import { NewsListView } from './news-list-view'

/** Lists the news page by page. */
export class NewsListActivity extends Activity<'newsList'> {
  readonly view = new NewsListView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('article', news => goTo({ name: 'news', news, previous: this.place }))
  }

  protected override async loadData() {
    this.view.news = newsList()
  }
}
