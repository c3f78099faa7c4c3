import '../core/older-browsers'
import './first-question'
import { LitElement } from 'lit'
import { Day } from '../../shared/basics/day'
import { within } from '../../shared/basics/within'
import { speaking } from '../../shared/learning/settings'
import { GivenAnswer } from '../../shared/records'
import { language, onLanguageChange, setLanguage, text } from '../../shared/texts'
import { fire, on } from '../core/events'
import { panels } from '../core/panels'
import { currentPlace, navigateThrough } from '../core/places'
import { isLoggedIn, onOtherPerson, onSession, session, userId } from '../core/session'
import { settings } from '../core/settings'
import { setUi, ui } from '../core/ui'
import { forgetLogin, lostLogin, restoreUser } from '../data/account/account'
import { ads } from '../data/ads/ads'
import { followCountry } from '../data/content/country'
import { learner } from '../data/learner/learner'
import { Retry } from '../data/sync/retry'
import { analytics } from '../device/analytics'
import { app } from '../device/app'
import { network } from '../device/network'
import { areFilesHere } from '../device/part-files'
import { isPhoneApp } from '../device/platform'
import { storedNumber } from '../device/preferences'
import { followFullScreen } from '../device/screen'
import { endOfInstallation } from '../device/store'
import { pressBack } from '../frame/back'
import { Stage } from '../frame/stage'
import { loadFormat } from '../remote'
import { lastHome } from '../screens/home/last-home'
import { isNewDevice } from '../storage/new-device'
import { cover } from './cover'
import { installPanels } from './panels'
import { routes } from './routes'
import { listenToShell, openParked } from './shell'
import { checkReviews, openStorage } from './storage'
import { widgetUi } from './ui'

/** For listeners that are never removed. */
const forever = new AbortController().signal

const timeoutMs = 20_000
const host = document.querySelector<HTMLElement>('#stage')!

listenToShell()
setUi(widgetUi)
onLanguageChange(() => {
  document.documentElement.lang = language()
  drawAgain(document)
}, forever)
followCountry()
void start()

async function start() {
  const endWaiting = tellIfItTakesLong()
  try {
    const { complete, isFull, isTemporary, loadWords } = await prepare()
    await openFirstScreen()
    endWaiting()
    if (isFull()) void ui.ask({ text: text('storageFull'), buttons: [text('ok')] })
    const name = await lostLogin()
    if (name) void offerLostLogin(name).catch(console.warn)
    // Gives the browser time to draw the first screen.
    await pause(200)
    void loadGame().catch(console.warn)
    await complete
    if (isTemporary() && !isLoggedIn() && !name) void offerLogin(text('notKeptHere'), 'ok')
    // Accounts are brought up to date as soon as they are restored.
    if (!isLoggedIn()) void learner().synchronise()
    void checkReviews(forever)
    // Android's reminders may be set for the hour of another time zone.
    learner().remind()
    const kept = keepForOffline().catch(console.warn)
    void import('../data/study/stored-progress')
      .then(part => part.keepProgressStored(forever))
      .catch(console.warn)
    void import('./challenges').then(part => part.followChallenges(forever)).catch(console.warn)
    void import('./unsent').then(part => part.sendUnsentWhenOnline(forever)).catch(console.warn)
    // The vocabulary is the largest file, and would delay parts that a tap opens and that aren't on the device yet.
    await within(60_000, kept, undefined)
    await loadWords().catch(console.warn)
  } catch (error) {
    endWaiting()
    showFailure(error)
  }
}

/** A slow device may still start after this, and then the cover leaves. A hidden page may wait for another window. */
function tellIfItTakesLong() {
  const waiting = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    const failure = new Error(`No answer for ${timeoutMs / 1000} s`)
    if (!document.hidden) timer = setTimeout(() => showFailure(failure), timeoutMs)
  }
  document.addEventListener('visibilitychange', wait, { signal: waiting.signal })
  wait()
  return () => {
    waiting.abort()
    clearTimeout(timer)
  }
}

function showFailure(error: unknown) {
  console.error(error)
  lastHome.endLoading()
  cover.showFailure(error)
}

/** Most learners start a game next, and on a first visit the network may go before the rest is stored. */
async function loadGame() {
  await routes.game.load()
  await (await import('../games/kinds/views')).loadFirstViews()
  // The first question comes first.
  await pause(1000)
  await Promise.all([routes.result.load(), loadFormat()])
}

/** For browsers that keep no data, or only for some time, such as private windows. */
async function offerLogin(reason: string, other: 'ok' | 'cancel') {
  const isWanted = (await ui.ask({ text: reason, buttons: [text('login'), text(other)] })) === 0
  if (isWanted) await panels.login({ next: currentPlace() })
  return isWanted
}

/** Asks at each start until the learner logs in or declines. */
async function offerLostLogin(name: string) {
  if (!(await offerLogin(text('loginLost', name), 'cancel'))) await forgetLogin()
}

/** Prepares everything that screens depend on. */
async function prepare() {
  // Started first: the databases open in a worker while the page is being drawn.
  const [storage] = await Promise.all([openStorage(await isNewDevice()), greetLearner()])
  await restoreUser()
  const saving = persist(saveLostGame)
  // Home doesn't wait if the part that saves it comes from the network, and is drawn again when the game is saved.
  if (areFilesHere()) await saving
  return storage
}

/**
 * Saves a game that was interrupted, such as by closing the app. A game that begins meanwhile does the same before its
 * first question, and isn't lost itself.
 */
async function saveLostGame() {
  const { appId, databases, userId } = learner().owner
  const answers = databases.learner.store(GivenAnswer)
  const kept = await answers.load('userId = ? AND appId = ?', [userId, appId])
  if (!kept.length) return
  const { recordLostGame } = await import('../games/playing/record')
  if (currentPlace()?.name !== 'game') await recordLostGame()
}

/** Repeats work until it succeeds: on a slow line, a part of the app may not have arrived. Resolves after the first try. */
function persist(work: () => Promise<unknown>): Promise<void> {
  const done = new AbortController()
  const retry = new Retry(() => run(), done.signal)
  const run = () =>
    work().then(
      () => done.abort(),
      error => {
        console.warn(error)
        retry.planAfterFailure()
      },
    )
  on('OnlineAgainEvent', run, done.signal)
  return run()
}

/** Renders all elements again in the new language, without losing their state. */
function drawAgain(root: ParentNode) {
  for (const element of root.querySelectorAll('*')) {
    if (element instanceof LitElement) element.requestUpdate()
    if (element.shadowRoot) drawAgain(element.shadowRoot)
  }
}

async function greetLearner() {
  const languageId = Number(await storedNumber('nativeLanguage'))
  if (languageId > 0) {
    Object.assign(settings(), speaking(languageId))
    // If the translations can't be loaded, the app is in English.
    await setLanguage(languageId).catch(console.warn)
  }
  cover.greet()
  // Without its copy, the home screen only takes longer.
  if (await lastHome.show(host).catch(console.warn)) cover.leave()
}

async function openFirstScreen() {
  const stage = new Stage(host, routes, screen => analytics.view(screen))
  navigateThrough(stage)
  installPanels()
  followDevice(stage)
  analytics.setVisitor(userId())
  analytics.view('Start app')

  const rootTopicId = await storedNumber('maintopic-practice')
  const shown = stage.show({ name: 'home', rootTopicId })
  // Waits for the screen itself, but not longer than this for its data.
  await Promise.race([shown, pause(3000)])
  if (!stage.current) await shown
  cover.leave()
  if (!network.isOnline) ui.toast(text('offlineMode'))
  // The service may have answered before there were any panels.
  if (session().isRefused) panels.signInAgain(false)
  openParked()
  const follow = () => persist(followNews)
  void follow()
  onSession(follow, forever)
}

/** Whose news the page already hears. */
let followed: object | undefined

async function followNews() {
  if (!isLoggedIn() && !isPhoneApp()) return
  const { followOtherDevices, hearNotices } = await import('./news')
  if (followed === session()) return
  followed = session()
  hearNotices()
  followOtherDevices()
}

/**
 * Stores the files of the web app for offline use. The phone app already contains them. On a first visit, resolves when
 * the parts of the app are on the device, or can't be stored.
 */
async function keepForOffline() {
  const { serviceWorker } = navigator
  if (!import.meta.env.PROD || isPhoneApp() || !serviceWorker) return
  void serviceWorker.ready.then(({ active }) => active?.postMessage('keep the rest'))
  const { installing } = await serviceWorker.register('/service-worker.js')
  if (installing && !areFilesHere()) await endOfInstallation(installing)
}

function followDevice(stage: Stage) {
  void app.onBackButton(() => pressBack(stage.activity))
  void network.watch(online => {
    if (online) fire('OnlineAgainEvent')
    else ui.toast(text('offlineMode'))
    ads.follow(online).catch(console.warn)
  }, forever)
  ads.follow(network.isOnline).catch(console.warn)
  followFullScreen()
  document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()))
  setInterval(followDate, 10_000)
  onSession(() => analytics.setVisitor(userId()), forever)
  onOtherPerson(() => stage.startAnew(), forever)
}

const shortAbsenceMs = 60_000
let leftAt = 0

const leave = () => {
  leftAt = Date.now()
}

/** The app may have been in the background for days, so data of other devices is updated. */
function comeBack() {
  const now = Date.now()
  // The clock may have been set back meanwhile.
  followDate()
  if (Math.abs(now - leftAt) < shortAbsenceMs) return
  void learner().synchronise()
}

let shownDate = Day.start(Date.now())

/** Not all pages that are open at midnight ask the service at the same time. */
const longestNightMs = 120_000

/**
 * A new day has other reviews, and so has another time zone. Reminders keep their hour there. An open page asks what
 * other devices did, in case it missed something.
 */
function followDate() {
  const date = Day.start(Date.now())
  if (date === shownDate) return
  shownDate = date
  fire('LearnerDataChangedEvent')
  learner().remind()
  setTimeout(() => document.hidden || learner().synchronise(), Math.random() * longestNightMs)
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
