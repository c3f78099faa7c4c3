/*
 * Fills the shared `panels` object from core with functions that fetch a screen's code when it is
 * first wanted and then open it. Where the fetch yields nothing, the call ends without opening
 * anything. Login keeps its state in module variables, so that overlapping requests share one
 * panel and one promise. `signInAgain` goes through `panels.login` as well, and thus joins a login
 * that is already running.
 */
import { within } from '../../shared/basics/within'
import { text } from '../../shared/texts'
import { ensureAccount, panels } from '../core/panels'
import { currentPlace, goTo, type Place } from '../core/places'
import { isLoggedIn, perSession, session, sessionEnding } from '../core/session'
import { attempt, ui, withLoading } from '../core/ui'
import { findLostAccount } from '../data/account/lost-account'
import { fetched } from '../frame/missing-part'
import type { LoginPanel } from '../screens/login/login-panel'
import { fill } from '../widgets/tell'

const talks = () => fetched(() => import('../screens/talk/open'))
const logins = () => fetched(() => import('../data/account/login'))

/**
 * Set while a login runs and cleared when it ends, whatever the outcome, so it also tells whether
 * one is under way.
 */
let login: Promise<boolean> | undefined
let loginPanel: LoginPanel | undefined
/** The place to open after login. If there were several requests, the last one counts. */
let placeAfterLogin: Place | undefined

/** Opens the login panel, only once even if it is requested several times. */
async function openLogin(needed = '') {
  // Both start at once, so the learner waits for the slower of the two and not for their sum.
  const [part] = await Promise.all([
    fetched(() => import('../screens/login/login-panel')),
    withLoading(() => within(5000, findLostAccount(), undefined)),
  ])
  if (!part) return false
  // Whoever is logged in is only asked again when the session has ended.
  const reason = isLoggedIn() ? sessionEnding() : needed
  loginPanel = fill(new part.LoginPanel(), { reason })
  const isDone = Boolean(await loginPanel.show())
  loginPanel = undefined
  // A cancelled login leaves the place set, but the next request without a login under way
  // replaces it.
  if (isDone && placeAfterLogin) goTo(placeAfterLogin)
  return isDone
}

/** Nobody is disturbed while the time for an answer runs. Saving the result will tell it again. */
const isPlaying = () => ['game', 'challengeGame'].includes(currentPlace()?.name ?? '')

/**
 * `isTold` stays set once the question has been asked, while `isOpen` holds only until it is
 * answered.
 */
const ending = perSession(() => ({ isTold: false, isOpen: false }))

/** Makes the panels available to all screens. */
export function installPanels() {
  Object.assign(panels, {
    discussion: async (...about) => (await talks())?.openDiscussion(...about),
    replies: async (...comment) => (await talks())?.openReplies(...comment),
    chat: async person => (await talks())?.openChat(person),
    conversation: async id => (await talks())?.openConversation(id),
    chats: async () => (await fetched(() => import('../screens/talk/chats-panel')))?.openChats(),

    login({ next, reason }) {
      // A request without a place keeps the one from a login still running, but not one left by an
      // earlier login. If A is requested and then a login without a place, A opens; once that
      // login is over, the same call clears it.
      placeAfterLogin = next ?? (login && placeAfterLogin)
      // Another panel may cover it.
      void loginPanel?.show()
      // A second request gets the same promise, and its `reason` is ignored.
      login ??= openLogin(reason).finally(() => {
        login = undefined
      })
      return login
    },

    async signInAgain(isAwaited) {
      const told = ending()
      // A caller that waits for the answer gets the question even during a game or a second time,
      // but never beside an open login or the same question.
      if (login || told.isOpen || (!isAwaited && (told.isTold || isPlaying()))) return
      if (!isLoggedIn()) return void ensureAccount()
      // Set before the first `await`, or a second call during the search would ask again.
      Object.assign(told, { isTold: true, isOpen: true })
      await findLostAccount()
      const buttons = [text(session().isLost ? 'register' : 'login'), text('cancel')]
      const answer = await ui.ask({ text: sessionEnding(), buttons })
      told.isOpen = false
      if (answer === 0) await panels.login({})
    },

    lockOut: () => attempt(async () => (await logins())?.lockOut()),

    async person(person) {
      const part = await fetched(() => import('../screens/people/person-panel'))
      // Not awaited, so the call resolves while the panel is still open.
      if (part) void fill(new part.PersonPanel(), { person }).show()
    },

    async notices() {
      const part = await fetched(() => import('../screens/notices/notices-panel'))
      if (part) void new part.NoticesPanel().show()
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
      const agree = async (waiting: readonly string[]) => {
        const buttons = [text('logout'), text('cancel')]
        const message = text('stillOnlyHere', waiting.join(', '))
        return (await ui.ask({ title: text('logout'), text: message, buttons })) === 0
      }
      const parts = await fetched(() =>
        Promise.all([import('../data/account/login'), import('../games/playing/record')]),
      )
      if (!parts) return
      const [part, games] = parts
      let isDone = false
      await attempt(async () => {
        // Open games are recorded before the logout starts. A failure here is only logged and
        // doesn't stop it.
        await withLoading(() =>
          within(5000, games.recordOpenGames().catch(console.warn), undefined),
        )
        isDone = await part.logOut(agree)
      })
      // `isDone` is still false if the logout threw, so the toast appears only when `logOut` has
      // returned true.
      if (isDone) ui.toast(text('loggedOut'))
    },
  } satisfies typeof panels)
}
