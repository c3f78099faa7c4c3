import type { Id } from '../records/fields'
import type { Edition } from './edition'
import { general } from './general'
import { listening } from './listening'

// Set when the app is built; empty when the code runs in Node.
const settings: Record<string, string | undefined> = import.meta.env ?? {}

/** The name of the edition, set when the app is built. */
declare const __EDITION__: string
const name = typeof __EDITION__ === 'undefined' ? globalThis.process?.env.EDITION : __EDITION__

export const EditionConfig = {
  ...(name === 'listening' ? listening : (general as Edition)),
  productFamily: 'learning',
  /** The id for the analytics; while it is empty, nothing is sent. */
  trackerId: settings.VITE_TRACKER_ID ?? '',
}

/**
 * The address of the service. In a browser, the service also delivers the page; the phone app needs
 * the full address.
 */
const serviceBaseUrl = settings.VITE_SERVICE_URL ?? '/'

export const AppConstants = {
  version: '1.1.6',
  buildDate: '2019-10-30/10:16:19',

  /** Parent ids of the learner's own topics. These parents aren't stored anywhere. */
  myDataRootId: '-100' as Id,
  writingRootId: '-300' as Id,
  speakingRootId: '-400' as Id,
  /** The `importedId` of the learner's topic for words from the dictionary. */
  dictionaryTopicMark: '-500' as Id,

  serviceBaseUrl,
  /** The address of the content's pictures and sounds, with a slash at the end. */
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

/** Whether questions can be asked by sound. */
export const isListeningEdition = (appId: Id) =>
  EditionConfig.appMode === 1 || listeningApps.has(appId)

/**
 * The level for a number of points. Level 1 is from 0 to 49, and each level is 50 points longer than
 * the one before.
 */
export function levelForExperience(experience: number) {
  const root = Math.sqrt(625 + 100 * experience)
  return Math.trunc(Math.trunc(root - 25 || 0) / 50) + 1
}

/** The points at which a level ends. */
export const experienceForLevel = (level: number) => 25 * level * (level + 1)

/** The address of an app in the store. Platform 0 is iOS, 1 is Android. */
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

/** The account names and display names of the built-in opponents. */
export const botAccounts = (): Map<string, string> => new Map(Object.entries(bots))
