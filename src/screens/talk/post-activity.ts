/*
 * Loads the screen of one post: it gives the view the post and a talk about it, then keeps the
 * comment count up to date until the activity's signal ends.
 */
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { watchCommentCount } from '../../data/people/comment-counts'
import { talkAbout } from '../../data/people/talk'
import { Activity } from '../../frame/activity'
import { fill } from '../../widgets/tell'
import { PostView } from './post-view'

export class PostActivity extends Activity<'post'> {
  readonly view = new PostView()

  protected override async loadData() {
    const { post } = this.place
    const talk = talkAbout({ parentId: post.id!, type: TalkType.post })
    // `replies` is empty because the comments come from `talk`.
    fill(this.view, { heading: text('writeComment'), post: { ...post, replies: [] }, talk })
    watchCommentCount(post.id!, comments => fill(this.view, { comments }), this.signal)
  }
}
