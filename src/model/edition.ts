import type { Edition } from './editions/edition'
import { general } from './editions/general'
import { listening } from './editions/listening'
import type { Id } from './records/fields'

// Filled in by the build for the page; empty where the same file runs in Node.
const settings: Record<string, string | undefined> = import.meta.env ?? {}

/** The name of the edition, written into the page when it is built. */
declare const __EDITION__: string
const name = typeof __EDITION__ === 'undefined' ? globalThis.process?.env.EDITION : __EDITION__

export const EditionConfig = {
  ...(name === 'listening' ? listening : (general as Edition)),
  productFamily: 'learning',
  /** Empty until there is a tracker; analytics sends nothing before. */
  trackerId: settings.VITE_TRACKER_ID ?? '',
}

/** The study service; a phone package names a full address, a page is served by the service itself. */
const serviceBaseUrl = settings.VITE_SERVICE_URL ?? '/'

export const AppConstants = {
  version: '1.1.6',
  buildDate: '2019-10-30/10:16:19',

  /** The virtual topics under which the learner's own ones hang. */
  myDataRootId: '-100' as Id,
  writingRootId: '-300' as Id,
  speakingRootId: '-400' as Id,
  /** The importedId of the learner's topic that collects words from the dictionary. */
  dictionaryTopicMark: '-500' as Id,

  serviceBaseUrl,
  /** Where pictures and sounds of the content lie; ends with a slash. */
  storageBaseUrl: settings.VITE_MEDIA_URL ?? `${serviceBaseUrl}media/`,

  minuteMs: 60_000,
  dayMs: 86_400_000,
  pushOn: 0,
  pushOff: 1,
  reminderView: 'calendar',
}

const listeningApps = new Set<Id>([
  '6307075185442816',
  '5137420165054464',
  '5702387421413376',
  '4690656746274816',
  '5761053073866752',
  '5669125336596480',
])

/** Whether questions may be asked by sound. */
export const isListeningEdition = (appId: Id) =>
  EditionConfig.appMode === 1 || listeningApps.has(appId)

/** Level 1 spans 0 to 49 points, and each level is 50 points longer than the one before. */
export function levelForExperience(experience: number) {
  const root = Math.sqrt(625 + 100 * experience)
  return Math.trunc(Math.trunc(root - 25 || 0) / 50) + 1
}

/** The experience at which a level ends. */
export const experienceForLevel = (level: number) => 25 * level * (level + 1)

/** The page of an app in the store of a platform: 0 is iOS, 1 is Android. */
export function storePageUrl(appRef: string, platform: number) {
  if (platform === 0) return `https://apps.apple.com/app/id${appRef}`
  if (platform === 1) return `https://play.google.com/store/apps/details?id=${appRef}`
  return 'https://play.google.com/store'
}

const bots: Readonly<Record<string, string>> = {
  anhthu92: 'Anh Thu',
  baolam315: 'Bao Lam',
  camtu88: 'Cam Tu',
  daniel204: 'Daniel Moss',
  elise77: 'Elise',
  giahan1995: 'Gia Han',
  haidang60: 'Hai Dang',
  henry451: 'Henry Wald',
  hoangnam: 'Hoang Nam',
  ivy2001: 'Ivy',
  julien83: 'Julien Roche',
  khanhlinh12: 'Khanh Linh',
  lananh509: 'Lan Anh',
  leo1990: 'Leo',
  maily: 'Mai Ly',
  marta66: 'Marta Linden',
  minhquan27: 'Minh Quan',
  ngocha314: 'Ngoc Ha',
  noah58: 'Noah',
  phuongvy: 'Phuong Vy',
  quanghuy99: 'Quang Huy',
  rosa173: 'Rosa',
  samuel42: 'Samuel Birk',
  thanhtruc85: 'Thanh Truc',
  tuankiet16: 'Tuan Kiet',
  vivian720: 'Vivian',
  yennhi2002: 'Yen Nhi',
}

/** Account names and display names of the built-in opponents. */
export const botAccounts = (): Map<string, string> => new Map(Object.entries(bots))
