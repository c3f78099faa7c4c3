import { panels } from '../core/panels'
import { goTo } from '../core/places'
import { attempt, ui, withLoading } from '../core/ui'
import { logOut } from '../data/account/account'
import { tellMissingPart } from '../frame/missing-part'
import { text } from '../texts'
import { noteOpening } from '../widgets/controls/double-tap'
import { fill } from '../widgets/tell'

/** Nothing when the part can't be fetched, which the learner is told. */
function fetched<T>(load: () => Promise<T>) {
  noteOpening()
  return withLoading(load).catch(tellMissingPart)
}

const talks = () => fetched(() => import('../screens/talk/open'))

/** Gives the panels that any screen may open to those that can't reach them. */
export function installPanels() {
  Object.assign(panels, {
    discussion: async (...about) => (await talks())?.openDiscussion(...about),
    replies: async (...comment) => (await talks())?.openReplies(...comment),
    chat: async person => (await talks())?.openChat(person),
    conversation: async id => (await talks())?.openConversation(id),
    chats: async () => (await fetched(() => import('../screens/talk/chats-panel')))?.openChats(),

    async login({ next, message }) {
      const part = await fetched(() => import('../screens/login/login-panel'))
      if (!part) return false
      const closed = new part.LoginPanel().show()
      if (message) ui.toast(message)
      const isDone = Boolean(await closed)
      if (isDone && next) goTo(next)
      return isDone
    },

    async friendDetail(person) {
      const part = await fetched(() => import('../screens/people/person-panel'))
      if (part) void fill(new part.PersonPanel(), { person }).show()
    },

    async notifications(place) {
      const part = await fetched(() => import('../screens/notices/notices-panel'))
      if (part) void fill(new part.NoticesPanel(), { place }).show()
    },

    feedback: async () =>
      (await fetched(() => import('../screens/feedback/feedback')))?.giveFeedback(),
    report: async cardId =>
      (await fetched(() => import('../screens/feedback/report')))?.reportQuestion(cardId),

    async challengeResult(coupleId) {
      const part = await fetched(() => import('../screens/challenge/result-panel'))
      if (part) await attempt(() => withLoading(() => part.openCouple(coupleId)))
    },

    async sharedQuestion(cardIds, gameType) {
      const part = await fetched(() => import('../screens/challenge/shared-question'))
      if (part) await attempt(() => part.showShared(cardIds, gameType))
    },

    async logOut() {
      if (!(await attempt(logOut))) return
      ui.toast(text('loggedOut'))
      goTo({ name: 'home' })
    },
  } satisfies typeof panels)
}
