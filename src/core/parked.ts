/** Values that arrived before the app was ready. The code that uses a value also clears it. */
export const parked = {
  /** The link that opened the app. */
  link: '',
  /** The screen to open, from a reminder that the learner tapped. */
  notificationView: '',
  /** This device's token at the push service. It is sent to the study service at each login. */
  pushToken: '',
}
