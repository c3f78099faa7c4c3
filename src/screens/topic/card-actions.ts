import { discussedAs } from '../../../shared/learning/own-cards'
import { isOwn } from '../../../shared/learning/topics'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { isPlayable } from '../../../shared/questions/parts/playable'
import type { Card, Topic } from '../../../shared/records'
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { type CardMarks, loadMarks, loadNote } from '../../data/study/card-facts'
import { prepareCard } from '../../games/asking/prepare'
import { ignoreCard, toggleBookmark, writeNote } from '../../games/feedback/card-tools'
import { shareQuestion } from '../../games/feedback/share-question'
import type { Action } from '../../widgets/dialogs/option-sheet'

/** What learners can do with a card in any topic. `sort` is called when its marks have changed. */
export function cardActions(
  card: Card,
  topic: Topic,
  { bookmarked, ignored }: CardMarks,
  sort: () => Promise<void>,
): (Action | false)[] {
  const mark = async (change: typeof toggleBookmark) => {
    await change(card, await loadMarks(card))
    await sort()
  }
  return [
    {
      icon: 'bookmark',
      label: text(bookmarked ? 'unbookmark' : 'bookmark'),
      run: () => mark(toggleBookmark),
    },
    { icon: 'note', label: text('note'), run: () => writeNote(card, loadNote(card)) },
    !ignored && { icon: 'hide', label: text('ignore'), run: () => mark(ignoreCard) },
    {
      icon: 'discussion',
      label: text('discussion'),
      run: () => panels.discussion(discussedAs(card), TalkType.card),
    },
    // Own cards can't be shared, since others have no access to them.
    isPlayable(card) &&
      !isOwn(topic) && {
        icon: 'share',
        label: text('share'),
        run: async () => shareQuestion((await prepareCard(card)) ?? studyQuestion(card)),
      },
    // Learners can correct their own cards, so there is nothing to report.
    !isOwn(topic) && {
      icon: 'report',
      label: text('reportIssues'),
      run: () => panels.report(card.id!),
    },
  ]
}
