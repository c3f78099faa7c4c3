// Runs after each "npx cap add" and "npx cap sync": gives the phone's project what is this app's own.
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'

const reasons = {
  NSCameraUsageDescription: 'You can put photos on your cards.',
  NSMicrophoneUsageDescription: 'You can record your voice and compare it.',
  NSPhotoLibraryUsageDescription: 'You can put pictures on your cards.',
}

const permissions = ['RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS', 'POST_NOTIFICATIONS']

/** Hands the token of the push service on to the plug-in. */
const tokenHandlers = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`

const prepare = { android: prepareAndroid, ios: prepareIos }
prepare[process.env.CAPACITOR_PLATFORM_NAME as keyof typeof prepare]?.()

function prepareAndroid() {
  const main = 'android/app/src/main'
  const resources = join(main, 'res')
  // The packager takes file.js and file.js.gz for the same one.
  removeFrom(join(main, 'assets/public'), /\.(br|gz)$/)
  removeFrom(resources, /^(drawable[^/]*.splash|mipmap-[a-z]+dpi.ic_launcher.*)\.png$/)
  copy('phone/android/splash.xml', join(resources, 'drawable/splash.xml'))
  copy('public/icons/icon-192.png', join(resources, 'drawable-xhdpi/splash_icon.png'))
  copy('phone/android/local_notification.xml', join(resources, 'drawable/local_notification.xml'))
  for (const name of ['ic_launcher', 'ic_launcher_round']) {
    copy('public/icons/icon-192.png', join(resources, `mipmap-xxxhdpi/${name}.png`))
  }
  copy(
    'public/icons/icon-maskable-512.png',
    join(resources, 'mipmap-xxxhdpi/ic_launcher_foreground.png'),
  )
  for (const name of permissions) {
    const line = `<uses-permission android:name="android.permission.${name}" />`
    insert(join(main, 'AndroidManifest.xml'), `    ${line}\n`, '</manifest>')
  }
}

function prepareIos() {
  const app = 'ios/App/App'
  removeFrom(join(app, 'public'), /\.(br|gz)$/)
  const pictures = join(app, 'Assets.xcassets')
  copy('phone/icon.png', join(pictures, 'AppIcon.appiconset/AppIcon-512@2x.png'))
  for (const number of ['', '-1', '-2']) {
    copy('phone/splash.png', join(pictures, `Splash.imageset/splash-2732x2732${number}.png`))
  }
  for (const [key, reason] of Object.entries(reasons)) {
    const entry = `\t<key>${key}</key>\n\t<string>${reason}</string>\n`
    insert(join(app, 'Info.plist'), entry, '</dict>\n</plist>')
  }
  insert(join(app, 'AppDelegate.swift'), tokenHandlers, '\n}')
}

function copy(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  copyFileSync(from, to)
}

function removeFrom(folder: string, unwanted: RegExp) {
  if (!existsSync(folder)) return
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (unwanted.test(path)) rmSync(join(folder, path))
  }
}

/** Puts a text before the last place where the file has another one, unless it is there already. */
function insert(file: string, added: string, before: string) {
  const text = readFileSync(file, 'utf8')
  if (text.includes(added)) return
  const at = text.lastIndexOf(before)
  if (at < 0) throw new Error(`${file} has no ${before}`)
  writeFileSync(file, text.slice(0, at) + added + text.slice(at))
}
