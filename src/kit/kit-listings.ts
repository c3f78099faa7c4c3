/*
 * Shows listings fed by a made-up slow service: people, a talk with the newest last, and an empty
 * list. The rows load in pages of 12 through `Listing`, and `send` adds a message to the talk in
 * two steps, as a real service would confirm it.
 */
import { html, nothing } from 'lit'
import { Profile } from '../../shared/records'
import { text } from '../../shared/texts'
import { Listing } from '../data/sync/listing'
import '../widgets/controls/button'
import '../widgets/layout/list-item'
import '../widgets/layout/listing'
import '../widgets/people/person'
import type { ListingView } from '../widgets/layout/listing'
import '../widgets/layout/message'

interface Sample {
  id: number
  isSending?: boolean
}

/** A list from a slow service with this number of records. The third page fails once. */
function slowListing(count: number) {
  // Counted for each listing apart. It goes down only when the page from 24 is loaded: the first
  // try throws, the next one gets its records.
  let failures = 1
  return new Listing<Sample, number>({
    idOf: ({ id }) => id,
    isLocal: ({ isSending }) => Boolean(isSending),
    load: async (from = 0) => {
      await new Promise(resolve => setTimeout(resolve, 700))
      if (from === 24 && failures-- > 0) throw new Error('The third page fails once')
      // With 40 records, the page from 36 has min(12, 40 - 36) = 4 of them, ids 4 to 1, and no
      // `next`, which ends the list. With 0 the first page is empty already.
      const length = Math.min(12, count - from)
      const next = from + 12 < count ? from + 12 : undefined
      return { items: Array.from({ length }, (_, index) => ({ id: count - from - index })), next }
    },
  })
}

/**
 * Kept outside of `listings`, because `send` has to put its message into the same listing that is
 * shown.
 */
const talk = slowListing(60)

/**
 * Both puts carry the same id, so they mean one message: first marked as being sent, and after 1.5
 * seconds without the mark. The time as id lies far above the loaded ids 60 to 1.
 */
async function send() {
  const list = document.querySelector<ListingView>('#talk-listing app-listing')
  const sent = { id: Date.now() }
  talk.put({ ...sent, isSending: true })
  list?.showNewest()
  await new Promise(resolve => setTimeout(resolve, 1500))
  talk.put(sent)
}

const person = ({ id }: Sample) => {
  const profile = Profile.create({ userId: `learner-${id}`, userName: `Learner ${id}`, level: id })
  return html`<app-person .person=${profile} ?addable=${id % 2 > 0}></app-person>`
}

/** Texts of different lengths. Like in chats, the first shows the date until older ones come. */
const message = ({ id, isSending }: Sample, above?: Sample) =>
  html`<div>
    ${above ? nothing : html`<p>${text('today')}</p>`}
    <app-list-item
      still
      heading="Message ${id}"
      text=${isSending ? text('loading') : text('calendarIntro').slice(0, 20 + ((id * 37) % 120))}
    ></app-list-item>
  </div>`

export const listings = () => html`
  <div class="phone scrolls" id="people-listing">
    <app-listing card .listing=${slowListing(40)} .row=${person}></app-listing>
  </div>
  <div class="phone scrolls" id="talk-listing">
    <app-listing newest-last .listing=${talk} .row=${message}></app-listing>
  </div>
  <app-button id="send" icon="add" @click=${send}>${text('send')}</app-button>
  <div class="phone scrolls">
    <app-listing .listing=${slowListing(0)} .row=${person}>
      <app-empty icon="friends" text=${text('noDataFound')}>
        <app-button>${text('addFriends')}</app-button>
      </app-empty>
    </app-listing>
  </div>
`
