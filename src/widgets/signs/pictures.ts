import backIcon from 'lucide-static/icons/arrow-left.svg?raw'
import bellIcon from 'lucide-static/icons/bell.svg?raw'
import dictionaryIcon from 'lucide-static/icons/book-a.svg?raw'
import bookIcon from 'lucide-static/icons/book-open.svg?raw'
import bookmarkIcon from 'lucide-static/icons/bookmark.svg?raw'
import memoryIcon from 'lucide-static/icons/brain.svg?raw'
import calendarIcon from 'lucide-static/icons/calendar-days.svg?raw'
import cameraIcon from 'lucide-static/icons/camera.svg?raw'
import statisticsIcon from 'lucide-static/icons/chart-column.svg?raw'
import checkIcon from 'lucide-static/icons/check.svg?raw'
import openIcon from 'lucide-static/icons/chevron-down.svg?raw'
import previousIcon from 'lucide-static/icons/chevron-left.svg?raw'
import nextIcon from 'lucide-static/icons/chevron-right.svg?raw'
import shutIcon from 'lucide-static/icons/chevron-up.svg?raw'
import rightIcon from 'lucide-static/icons/circle-check.svg?raw'
import videoIcon from 'lucide-static/icons/circle-play.svg?raw'
import helpIcon from 'lucide-static/icons/circle-question-mark.svg?raw'
import stopIcon from 'lucide-static/icons/circle-stop.svg?raw'
import wrongIcon from 'lucide-static/icons/circle-x.svg?raw'
import testIcon from 'lucide-static/icons/clipboard-check.svg?raw'
import pasteIcon from 'lucide-static/icons/clipboard-paste.svg?raw'
import clockIcon from 'lucide-static/icons/clock.svg?raw'
import downloadIcon from 'lucide-static/icons/cloud-download.svg?raw'
import uploadIcon from 'lucide-static/icons/cloud-upload.svg?raw'
import moreIcon from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import showIcon from 'lucide-static/icons/eye.svg?raw'
import hideIcon from 'lucide-static/icons/eye-off.svg?raw'
import documentIcon from 'lucide-static/icons/file-text.svg?raw'
import reportIcon from 'lucide-static/icons/flag.svg?raw'
import folderIcon from 'lucide-static/icons/folder.svg?raw'
import countryIcon from 'lucide-static/icons/globe.svg?raw'
import lessonIcon from 'lucide-static/icons/graduation-cap.svg?raw'
import likeIcon from 'lucide-static/icons/heart.svg?raw'
import pictureIcon from 'lucide-static/icons/image.svg?raw'
import inboxIcon from 'lucide-static/icons/inbox.svg?raw'
import infoIcon from 'lucide-static/icons/info.svg?raw'
import cardsIcon from 'lucide-static/icons/layers.svg?raw'
import hintIcon from 'lucide-static/icons/lightbulb.svg?raw'
import listIcon from 'lucide-static/icons/list-checks.svg?raw'
import loginIcon from 'lucide-static/icons/log-in.svg?raw'
import logoutIcon from 'lucide-static/icons/log-out.svg?raw'
import feedbackIcon from 'lucide-static/icons/mail.svg?raw'
import menuIcon from 'lucide-static/icons/menu.svg?raw'
import commentIcon from 'lucide-static/icons/message-circle.svg?raw'
import chatIcon from 'lucide-static/icons/message-circle-more.svg?raw'
import discussionIcon from 'lucide-static/icons/messages-square.svg?raw'
import recordIcon from 'lucide-static/icons/mic.svg?raw'
import postIcon from 'lucide-static/icons/newspaper.svg?raw'
import noteIcon from 'lucide-static/icons/notebook-pen.svg?raw'
import themeIcon from 'lucide-static/icons/palette.svg?raw'
import pauseIcon from 'lucide-static/icons/pause.svg?raw'
import editIcon from 'lucide-static/icons/pencil.svg?raw'
import playIcon from 'lucide-static/icons/play.svg?raw'
import addIcon from 'lucide-static/icons/plus.svg?raw'
import matchingIcon from 'lucide-static/icons/puzzle.svg?raw'
import liveIcon from 'lucide-static/icons/radio.svg?raw'
import refreshIcon from 'lucide-static/icons/refresh-cw.svg?raw'
import replayIcon from 'lucide-static/icons/rotate-ccw.svg?raw'
import saveIcon from 'lucide-static/icons/save.svg?raw'
import searchIcon from 'lucide-static/icons/search.svg?raw'
import sendIcon from 'lucide-static/icons/send.svg?raw'
import settingsIcon from 'lucide-static/icons/settings.svg?raw'
import shareIcon from 'lucide-static/icons/share-2.svg?raw'
import optionsIcon from 'lucide-static/icons/sliders-horizontal.svg?raw'
import smileIcon from 'lucide-static/icons/smile.svg?raw'
import spellingIcon from 'lucide-static/icons/spell-check.svg?raw'
import starIcon from 'lucide-static/icons/star.svg?raw'
import challengeIcon from 'lucide-static/icons/swords.svg?raw'
import deleteIcon from 'lucide-static/icons/trash-2.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import userIcon from 'lucide-static/icons/user.svg?raw'
import addFriendIcon from 'lucide-static/icons/user-plus.svg?raw'
import friendsIcon from 'lucide-static/icons/users.svg?raw'
import soundIcon from 'lucide-static/icons/volume-2.svg?raw'
import muteIcon from 'lucide-static/icons/volume-x.svg?raw'
import offlineIcon from 'lucide-static/icons/wifi-off.svg?raw'
import closeIcon from 'lucide-static/icons/x.svg?raw'

/** Named by their meaning in the app, so that an icon can be changed everywhere at once. */
export const pictures = {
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
  cards: cardsIcon,
  memory: memoryIcon,
  matching: matchingIcon,
  spelling: spellingIcon,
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
  info: infoIcon,
  feedback: feedbackIcon,
  play: playIcon,
  pause: pauseIcon,
  sound: soundIcon,
  mute: muteIcon,
  record: recordIcon,
  stop: stopIcon,
  send: sendIcon,
  star: starIcon,
  like: likeIcon,
  chat: chatIcon,
  comment: commentIcon,
  discussion: discussionIcon,
  post: postIcon,
  smile: smileIcon,
  share: shareIcon,
  download: downloadIcon,
  upload: uploadIcon,
  refresh: refreshIcon,
  replay: replayIcon,
  delete: deleteIcon,
  edit: editIcon,
  note: noteIcon,
  offline: offlineIcon,
  country: countryIcon,
  hint: hintIcon,
  report: reportIcon,
  show: showIcon,
  hide: hideIcon,
  clock: clockIcon,
  list: listIcon,
  options: optionsIcon,
  lesson: lessonIcon,
  document: documentIcon,
  video: videoIcon,
  live: liveIcon,
  challenge: challengeIcon,
  theme: themeIcon,
  test: testIcon,
  inbox: inboxIcon,
  folder: folderIcon,
  save: saveIcon,
  warning: warningIcon,
  dictionary: dictionaryIcon,
  picture: pictureIcon,
  camera: cameraIcon,
  paste: pasteIcon,
}
