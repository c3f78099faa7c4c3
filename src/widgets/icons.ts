/*
 * Turns a short name into an inline SVG picture. The SVG files are imported as raw strings at
 * build time and collected in one table, whose keys are also the source of the `IconName` type and
 * of `iconNames`. `app-icon` looks its `name` up in that table and puts the markup into its shadow
 * root, where the styles fit it to the surrounding text. A new icon therefore needs two steps, an
 * import with `?raw` and a key in the table; type, list and element then follow by themselves.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { unsafeHTML } from 'lit/directives/unsafe-html.js'
import textSizeIcon from 'lucide-static/icons/a-large-small.svg?raw'
import backIcon from 'lucide-static/icons/arrow-left.svg?raw'
import forwardIcon from 'lucide-static/icons/arrow-right.svg?raw'
import bellIcon from 'lucide-static/icons/bell.svg?raw'
import dictionaryIcon from 'lucide-static/icons/book-a.svg?raw'
import bookIcon from 'lucide-static/icons/book-open.svg?raw'
import bookmarkIcon from 'lucide-static/icons/bookmark.svg?raw'
import brainIcon from 'lucide-static/icons/brain.svg?raw'
import calendarIcon from 'lucide-static/icons/calendar-days.svg?raw'
import cameraIcon from 'lucide-static/icons/camera.svg?raw'
import statisticsIcon from 'lucide-static/icons/chart-column.svg?raw'
import checkIcon from 'lucide-static/icons/check.svg?raw'
import openIcon from 'lucide-static/icons/chevron-down.svg?raw'
import previousIcon from 'lucide-static/icons/chevron-left.svg?raw'
import nextIcon from 'lucide-static/icons/chevron-right.svg?raw'
import shutIcon from 'lucide-static/icons/chevron-up.svg?raw'
import alertIcon from 'lucide-static/icons/circle-alert.svg?raw'
import rightIcon from 'lucide-static/icons/circle-check.svg?raw'
import videoIcon from 'lucide-static/icons/circle-play.svg?raw'
import helpIcon from 'lucide-static/icons/circle-question-mark.svg?raw'
import wrongIcon from 'lucide-static/icons/circle-x.svg?raw'
import testIcon from 'lucide-static/icons/clipboard-check.svg?raw'
import clockIcon from 'lucide-static/icons/clock.svg?raw'
import downloadIcon from 'lucide-static/icons/cloud-download.svg?raw'
import uploadIcon from 'lucide-static/icons/cloud-upload.svg?raw'
import copyIcon from 'lucide-static/icons/copy.svg?raw'
import payIcon from 'lucide-static/icons/credit-card.svg?raw'
import levelIcon from 'lucide-static/icons/crown.svg?raw'
import databaseIcon from 'lucide-static/icons/database.svg?raw'
import moreIcon from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import externalIcon from 'lucide-static/icons/external-link.svg?raw'
import showIcon from 'lucide-static/icons/eye.svg?raw'
import hideIcon from 'lucide-static/icons/eye-off.svg?raw'
import questionIcon from 'lucide-static/icons/file-question-mark.svg?raw'
import documentIcon from 'lucide-static/icons/file-text.svg?raw'
import reportIcon from 'lucide-static/icons/flag.svg?raw'
import streakIcon from 'lucide-static/icons/flame.svg?raw'
import folderIcon from 'lucide-static/icons/folder.svg?raw'
import giftIcon from 'lucide-static/icons/gift.svg?raw'
import countryIcon from 'lucide-static/icons/globe.svg?raw'
import lessonIcon from 'lucide-static/icons/graduation-cap.svg?raw'
import listenIcon from 'lucide-static/icons/headphones.svg?raw'
import heartIcon from 'lucide-static/icons/heart.svg?raw'
import homeIcon from 'lucide-static/icons/house.svg?raw'
import pictureIcon from 'lucide-static/icons/image.svg?raw'
import noPictureIcon from 'lucide-static/icons/image-off.svg?raw'
import inboxIcon from 'lucide-static/icons/inbox.svg?raw'
import infoIcon from 'lucide-static/icons/info.svg?raw'
import languageIcon from 'lucide-static/icons/languages.svg?raw'
import cardsIcon from 'lucide-static/icons/layers.svg?raw'
import hintIcon from 'lucide-static/icons/lightbulb.svg?raw'
import linkIcon from 'lucide-static/icons/link.svg?raw'
import listIcon from 'lucide-static/icons/list-checks.svg?raw'
import filterIcon from 'lucide-static/icons/list-filter.svg?raw'
import lockIcon from 'lucide-static/icons/lock.svg?raw'
import loginIcon from 'lucide-static/icons/log-in.svg?raw'
import logoutIcon from 'lucide-static/icons/log-out.svg?raw'
import mailIcon from 'lucide-static/icons/mail.svg?raw'
import medalIcon from 'lucide-static/icons/medal.svg?raw'
import menuIcon from 'lucide-static/icons/menu.svg?raw'
import commentIcon from 'lucide-static/icons/message-circle.svg?raw'
import discussionIcon from 'lucide-static/icons/messages-square.svg?raw'
import recordIcon from 'lucide-static/icons/mic.svg?raw'
import removeIcon from 'lucide-static/icons/minus.svg?raw'
import newsIcon from 'lucide-static/icons/newspaper.svg?raw'
import noteIcon from 'lucide-static/icons/notebook-pen.svg?raw'
import themeIcon from 'lucide-static/icons/palette.svg?raw'
import pauseIcon from 'lucide-static/icons/pause.svg?raw'
import editIcon from 'lucide-static/icons/pencil.svg?raw'
import phoneIcon from 'lucide-static/icons/phone.svg?raw'
import playIcon from 'lucide-static/icons/play.svg?raw'
import addIcon from 'lucide-static/icons/plus.svg?raw'
import gamesIcon from 'lucide-static/icons/puzzle.svg?raw'
import liveIcon from 'lucide-static/icons/radio.svg?raw'
import refreshIcon from 'lucide-static/icons/refresh-cw.svg?raw'
import replyIcon from 'lucide-static/icons/reply.svg?raw'
import replayIcon from 'lucide-static/icons/rotate-ccw.svg?raw'
import saveIcon from 'lucide-static/icons/save.svg?raw'
import schoolIcon from 'lucide-static/icons/school.svg?raw'
import searchIcon from 'lucide-static/icons/search.svg?raw'
import sendIcon from 'lucide-static/icons/send.svg?raw'
import settingsIcon from 'lucide-static/icons/settings.svg?raw'
import shareIcon from 'lucide-static/icons/share-2.svg?raw'
import cartIcon from 'lucide-static/icons/shopping-cart.svg?raw'
import shuffleIcon from 'lucide-static/icons/shuffle.svg?raw'
import skipIcon from 'lucide-static/icons/skip-forward.svg?raw'
import optionsIcon from 'lucide-static/icons/sliders-horizontal.svg?raw'
import emojiIcon from 'lucide-static/icons/smile.svg?raw'
import newIcon from 'lucide-static/icons/sparkles.svg?raw'
import stopIcon from 'lucide-static/icons/square.svg?raw'
import starIcon from 'lucide-static/icons/star.svg?raw'
import challengeIcon from 'lucide-static/icons/swords.svg?raw'
import dislikeIcon from 'lucide-static/icons/thumbs-down.svg?raw'
import likeIcon from 'lucide-static/icons/thumbs-up.svg?raw'
import timerIcon from 'lucide-static/icons/timer.svg?raw'
import deleteIcon from 'lucide-static/icons/trash-2.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import trophyIcon from 'lucide-static/icons/trophy.svg?raw'
import undoIcon from 'lucide-static/icons/undo-2.svg?raw'
import userIcon from 'lucide-static/icons/user.svg?raw'
import addFriendIcon from 'lucide-static/icons/user-plus.svg?raw'
import friendsIcon from 'lucide-static/icons/users.svg?raw'
import soundIcon from 'lucide-static/icons/volume-2.svg?raw'
import soundOffIcon from 'lucide-static/icons/volume-x.svg?raw'
import offlineIcon from 'lucide-static/icons/wifi-off.svg?raw'
import closeIcon from 'lucide-static/icons/x.svg?raw'
import pointsIcon from 'lucide-static/icons/zap.svg?raw'

/** Named by what they mean here, so that a sign can change everywhere at once. */
const pictures = {
  back: backIcon,
  menu: menuIcon,
  search: searchIcon,
  close: closeIcon,
  check: checkIcon,
  next: nextIcon,
  previous: previousIcon,
  open: openIcon,
  shut: shutIcon,
  more: moreIcon,
  add: addIcon,
  remove: removeIcon,
  home: homeIcon,
  cards: cardsIcon,
  trophy: trophyIcon,
  user: userIcon,
  friends: friendsIcon,
  addFriend: addFriendIcon,
  bell: bellIcon,
  settings: settingsIcon,
  login: loginIcon,
  logout: logoutIcon,
  book: bookIcon,
  bookmark: bookmarkIcon,
  calendar: calendarIcon,
  statistics: statisticsIcon,
  right: rightIcon,
  wrong: wrongIcon,
  help: helpIcon,
  alert: alertIcon,
  info: infoIcon,
  play: playIcon,
  pause: pauseIcon,
  stop: stopIcon,
  sound: soundIcon,
  soundOff: soundOffIcon,
  record: recordIcon,
  star: starIcon,
  heart: heartIcon,
  comment: commentIcon,
  discussion: discussionIcon,
  reply: replyIcon,
  send: sendIcon,
  share: shareIcon,
  download: downloadIcon,
  upload: uploadIcon,
  refresh: refreshIcon,
  replay: replayIcon,
  delete: deleteIcon,
  edit: editIcon,
  note: noteIcon,
  camera: cameraIcon,
  picture: pictureIcon,
  noPicture: noPictureIcon,
  offline: offlineIcon,
  language: languageIcon,
  country: countryIcon,
  hint: hintIcon,
  report: reportIcon,
  lock: lockIcon,
  show: showIcon,
  hide: hideIcon,
  clock: clockIcon,
  timer: timerIcon,
  filter: filterIcon,
  list: listIcon,
  options: optionsIcon,
  lesson: lessonIcon,
  document: documentIcon,
  video: videoIcon,
  live: liveIcon,
  link: linkIcon,
  external: externalIcon,
  copy: copyIcon,
  mail: mailIcon,
  phone: phoneIcon,
  gift: giftIcon,
  medal: medalIcon,
  level: levelIcon,
  challenge: challengeIcon,
  points: pointsIcon,
  streak: streakIcon,
  shuffle: shuffleIcon,
  skip: skipIcon,
  forward: forwardIcon,
  textSize: textSizeIcon,
  theme: themeIcon,
  pay: payIcon,
  cart: cartIcon,
  news: newsIcon,
  like: likeIcon,
  dislike: dislikeIcon,
  emoji: emojiIcon,
  listen: listenIcon,
  question: questionIcon,
  test: testIcon,
  games: gamesIcon,
  inbox: inboxIcon,
  folder: folderIcon,
  save: saveIcon,
  undo: undoIcon,
  database: databaseIcon,
  new: newIcon,
  warning: warningIcon,
  brain: brainIcon,
  dictionary: dictionaryIcon,
  school: schoolIcon,
}

/**
 * Derived from the table, so the two can't drift apart. After a key is renamed or removed, the
 * compiler reports each typed use of the old name. Names written as plain attributes in a
 * template, such as `name="check"`, are just text to it, so search for those by hand.
 */
export type IconName = keyof typeof pictures
/**
 * `Object.keys` is typed as `string[]`, hence the cast; it holds because `pictures` is a fixed
 * literal without further keys. The names come in the order of the table, so moving an entry there
 * moves it here too. All importers share this one array: copy it before sorting or changing it.
 */
export const iconNames = Object.keys(pictures) as IconName[]

/** A sign that takes the size and colour of the text around it. Says nothing to a screen reader. */
@customElement('app-icon')
export class Icon extends LitElement {
  /**
   * The type is checked only where the property is set from TypeScript. An attribute can bring in
   * any string, and one that is no key of the table finds no picture, so the icon stays empty but
   * keeps its space.
   */
  @property() name?: IconName
  /**
   * Reflected because the style `:host([filled])` looks at the attribute: without `reflect`,
   * setting the property from code would change nothing visible. As with any Boolean attribute,
   * being there is what counts, so `filled="false"` still fills the icon. Bind it as `?filled` in
   * templates.
   */
  @property({ type: Boolean, reflect: true }) filled = false

  /**
   * Runs again when `name` changes, so one element can switch its picture, for example from `play`
   * to `pause`. Without a name it returns `undefined`, which Lit renders as nothing.
   */
  protected override render() {
    // Lit would escape a plain string and show the SVG source as text, so `unsafeHTML` has it
    // parsed as markup. For this reason only strings from the table may get here. `name` merely
    // selects one and is never inserted itself; keep it so, and never pass on text that comes from
    // a user or a server.
    return this.name && html`${unsafeHTML(pictures[this.name])}`
  }

  /**
   * The attribute is set here and not in a constructor, because an element made with
   * `document.createElement` must not have attributes when its constructor ends; the browser would
   * throw an error.
   */
  override connectedCallback() {
    // Must stay: Lit creates the render root and starts the first update in its own
    // `connectedCallback`, so the icon would remain empty without this call.
    super.connectedCallback()
    // On the host, this hides the SVG in the shadow root as well. It also overwrites a value given
    // in the markup. A button that shows nothing but an icon therefore needs a label of its own,
    // or it has no name for screen readers.
    this.setAttribute('aria-hidden', 'true')
  }

  /**
   * The size is in `em`, so it follows the font size: 16px text gives an icon of 24px, 20px text
   * one of 30px. To resize an icon, change its `font-size`. `flex: none` keeps it from shrinking
   * beside a long label. The rules for `svg` win over the `width`, `height`, `stroke-width` and
   * `fill` attributes in the files, as CSS goes before such attributes. The stroke is measured in
   * units of the 24-unit drawing, so it grows with the icon: 1.9px wide at 24px, 3.8px at 48px.
   */
  static override styles = css`
    :host {
      display: inline-flex;
      flex: none;
      width: 1.5em;
      height: 1.5em;
    }
    svg {
      width: 100%;
      height: 100%;
      stroke-width: 1.9;
    }
    :host([filled]) svg {
      fill: currentcolor;
    }
  `
}

/**
 * Only for the compiler: `createElement('app-icon')` and `querySelector('app-icon')` now give an
 * `Icon`. The element itself is registered by the decorator when this module runs. Importing just
 * the type `IconName` is erased and doesn't run it, so whoever uses the tag also needs a plain
 * import of the module.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-icon': Icon
  }
}
