/** What reached the app before anybody could use it. Whoever uses a value empties it. */
export const parked = {
  /** The link that opened the app. */
  link: '',
  /** The screen that a tapped reminder names. */
  notificationView: '',
  /** The name under which the push service knows this device; the study service hears it at each login. */
  pushToken: '',
}
