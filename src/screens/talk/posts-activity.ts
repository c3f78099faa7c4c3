/*
 * Runs the screen of posts: the view tells which posts are wanted, and `choose` answers by handing
 * it that choice together with a new talk.
 */
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { userId } from '../../core/session'
import { talkAbout } from '../../data/people/talk'
import { Activity } from '../../frame/activity'
import { fill } from '../../widgets/tell'
import { PostsView } from './posts-view'

export class PostsActivity extends Activity<'posts'> {
  readonly view = new PostsView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('whose-posts', whose => this.choose(whose))
    this.onOtherData()
  }

  protected override async loadData() {
    this.view.heading = text('post')
    // Loading again keeps the choice that the view holds, which is `all` at first.
    this.choose(this.view.whose)
  }

  private choose(whose: 'all' | 'own') {
    const postsOf = whose === 'all' ? 'all' : userId()
    fill(this.view, { whose, talk: talkAbout({ parentId: appId(), type: TalkType.post, postsOf }) })
  }
}
