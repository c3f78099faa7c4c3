import { isPhoneApp } from '../device/platform'

// On a first visit, the parts for the first question arrive while the home screen is being prepared. If the page named
// them itself, they would delay its own script. Later visits have them on the device, and home comes first.
if (!isPhoneApp() && !navigator.serviceWorker?.controller) {
  // A tap on the game tries again, and tells if it fails.
  import('../screens/game/game-activity').catch(console.warn)
}
