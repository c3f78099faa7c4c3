import { html, nothing } from 'lit'
import type { ScoreData, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import '../../widgets/controls/button'
import type { Shelf } from '../folder/topic-list'
import type { Extras } from './home-view'
import './score-strip'

/** What the extras of the home screen show. It is plain data, so that a copy can appear at the next start. */
export interface ExtrasLook {
  /** The score and whose it is. */
  readonly score?: { readonly data: ScoreData; readonly name: string; readonly picture: string }
  /** The tabs with exam advice, and those for which the service has newer topics. */
  readonly advised: readonly Id[]
  readonly outdated: readonly Id[]
  /** Whether there are several packages. */
  readonly hasChoice: boolean
}

type Act = (action: 'profile' | 'advice' | 'choice' | 'update', folder?: Topic) => void

/** Without `act`, taps do nothing. */
export const extrasOf = (look: ExtrasLook, act: Act = () => {}): Extras => {
  const score = (isInTab: boolean) =>
    look.score
      ? html`<app-score-strip
          ?cards=${isInTab}
          .score=${look.score.data}
          user-id=${look.score.data.userId}
          name=${look.score.name}
          picture=${look.score.picture}
          @click=${() => act('profile')}
        ></app-score-strip>`
      : nothing
  const offers = ({ folder }: Shelf) => {
    const button = (action: 'advice' | 'choice', label: string) =>
      html`<app-button look="secondary" @click=${() => act(action, folder)}>${label}</app-button>`
    const isAdvised = look.advised.includes(folder.id!)
    const isOutdated = look.outdated.includes(folder.id!)
    return isAdvised || isOutdated || look.hasChoice
      ? html`<div class="offers">
          ${isAdvised ? button('advice', text('tipsAndTricks')) : nothing}
          ${look.hasChoice ? button('choice', text('selectContent')) : nothing}
          ${isOutdated ? html`<app-button icon="download" @click=${() => act('update', folder)}>${text('update')}</app-button>` : nothing}
        </div>`
      : nothing
  }
  return {
    look,
    above: () => score(false),
    before: shelf => html`${score(true)}${offers(shelf)}`,
    after: offers,
  }
}
