/*
 * Turns the Xcode project that Capacitor generates into that of this app, by changing its files in
 * place. Texts go into Info.plist and AppDelegate.swift, settings and file entries into
 * project.pbxproj, and pictures and further files are copied or written beside them. The same
 * project passes through here again after each sync, so every step has to give the same result
 * when repeated: insert and withFile skip what is already there, and the patterns match their own
 * results. Whether the key file of the push service exists decides about the entitlement and the
 * last steps.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { version } from '../package.json'
import { oldest } from '../scripts/oldest-browsers.ts'
import { type Language, languageCodes } from '../shared/texts/index.ts'
import { config, keyFiles } from './config.ts'
import { buildNumber, copy, edit, insert, removeFrom, replace } from './project-files.ts'

/** What iPhones show when they ask for a permission. */
const reasons: Record<string, Record<Language, string>> = {
  NSCameraUsageDescription: {
    en: 'You can put photos on your cards.',
    fr: 'Vous pouvez mettre des photos sur vos cartes.',
    vi: 'Bạn có thể chụp ảnh để thêm vào thẻ của mình.',
  },
  NSMicrophoneUsageDescription: {
    en: 'You can record your voice and compare it.',
    fr: 'Vous pouvez enregistrer votre voix et la comparer.',
    vi: 'Bạn có thể ghi âm giọng nói của mình để so sánh.',
  },
  NSPhotoLibraryUsageDescription: {
    en: 'You can put pictures on your cards.',
    fr: 'Vous pouvez mettre des images sur vos cartes.',
    vi: 'Bạn có thể thêm hình ảnh vào thẻ của mình.',
  },
}

/** The reasons in all languages, as Xcode's string catalogue. */
const translatedReasons = {
  sourceLanguage: 'en',
  strings: Object.fromEntries(
    Object.entries(reasons).map(([key, texts]) => {
      // Pairs such as ['fr', { stringUnit: … }], which become an object keyed by language below.
      const units = languageCodes.map(code => {
        return [code, { stringUnit: { state: 'translated', value: texts[code] } }]
      })
      return [key, { extractionState: 'manual', localizations: Object.fromEntries(units) }]
    }),
  ),
  version: '1.0',
}

/** Registers the app's own link scheme, which is the app id. */
const linkTypes = `	<key>CFBundleURLTypes</key>
	<array>
		<dict>
			<key>CFBundleURLSchemes</key>
			<array>
				<string>${config.appId}</string>
			</array>
		</dict>
	</array>
`

/** Passes the token of Apple's push service to the plug-in. */
const tokenHandlers = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`

/** The app's permissions: opening links to the service and, if the keys exist, receiving push messages. */
const entitlements = (host: string, hasPush: boolean) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>com.apple.developer.associated-domains</key>
	<array>
		<string>applinks:${host}</string>
	</array>
${hasPush ? '\t<key>aps-environment</key>\n\t<string>development</string>\n' : ''}</dict>
</plist>
`

/**
 * Needs a project that Capacitor has already created, since most steps read a file before they
 * change it. Only the host name of the service's address is used, for the links that open the app.
 */
export function prepareIos({ hostname }: URL) {
  const root = join(config.ios!.path!, 'App')
  const app = join(root, 'App')
  // A sync copies the web folder to public again, so any compressed copies in it have to be
  // removed each time.
  removeFrom(join(app, 'public'), /\.(br|gz)$/)
  const pictures = join(app, 'Assets.xcassets')
  copy('phone/icon.png', join(pictures, 'AppIcon.appiconset/AppIcon-512@2x.png'))
  // The picture set names three files, which all get the same picture.
  for (const number of ['', '-1', '-2']) {
    copy('phone/splash.png', join(pictures, `Splash.imageset/splash-2732x2732${number}.png`))
  }
  const info = join(app, 'Info.plist')
  // Info.plist gets only the English texts; the other languages come from InfoPlist.xcstrings
  // below. iOS ends an app that uses the camera or microphone without such a text.
  for (const [key, { en }] of Object.entries(reasons)) {
    insert(info, `\t<key>${key}</key>\n\t<string>${en}</string>\n`, '</dict>\n</plist>')
  }
  insert(info, linkTypes, '</dict>\n</plist>')
  // The status bar would cover the header.
  insert(info, '\t<key>UIStatusBarHidden</key>\n\t<true/>\n', '</dict>\n</plist>')
  // The last brace at the start of a line has to be the one that closes the class, so that the
  // methods land inside it.
  insert(join(app, 'AppDelegate.swift'), tokenHandlers, '\n}')

  const project = join(root, 'App.xcodeproj/project.pbxproj')
  // The lookbehind keeps the name of the setting, so only its value changes, in every build
  // configuration.
  replace(project, /(?<=MARKETING_VERSION = )[^;]+/g, version)
  // Version 1.1.6 gives (1 * 100 + 1) * 100 + 6 = 10106. Minor and patch numbers have to stay
  // below 100: 1.1.100 would give 10200, the same as 1.2.0.
  replace(project, /(?<=CURRENT_PROJECT_VERSION = )\d+/g, String(buildNumber(version)))
  replace(project, /(?<=IPHONEOS_DEPLOYMENT_TARGET = )[\d.]+/g, String(oldest.safari))
  copy('phone/ios/PrivacyInfo.xcprivacy', join(app, 'PrivacyInfo.xcprivacy'))
  edit(project, text => withFile(text, 'PrivacyInfo.xcprivacy', '2058CBB6', 'text.plist.xml'))
  writeFileSync(join(app, 'InfoPlist.xcstrings'), JSON.stringify(translatedReasons, null, 2))
  edit(project, text => withFile(text, 'InfoPlist.xcstrings', '2058CBB7', 'text.json.xcstrings'))
  // Replaces everything up to the closing parenthesis, even over several lines, so another run
  // writes the same list again.
  edit(project, text =>
    text.replace(/(?<=knownRegions = \()[^)]*/, `${[...languageCodes, 'Base'].join(', ')}, `),
  )
  const hasPush = existsSync(keyFiles.ios)
  writeFileSync(join(app, 'App.entitlements'), entitlements(hostname, hasPush))
  // Puts the setting above each INFOPLIST_FILE line with the same indentation ($1), and then the
  // line itself ($&). The check keeps a second run from adding it again.
  edit(project, text =>
    text.includes('CODE_SIGN_ENTITLEMENTS')
      ? text
      : text.replace(
          /^(\t*)INFOPLIST_FILE = /gm,
          '$1CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n$&',
        ),
  )
  // Without the keys, config.ts leaves out the plug-in, and there is no file to copy.
  if (!hasPush) return
  copy(keyFiles.ios, join(app, 'GoogleService-Info.plist'))
  edit(project, text => withFile(text, 'GoogleService-Info.plist', '2058CBB5', 'text.plist.xml'))
}

/** Adds a file to the project, wherever the settings file is listed. Each file needs its own id. */
function withFile(project: string, name: string, id: string, type: string) {
  // The name stands for all entries of the file: if it occurs anywhere, nothing is added.
  if (project.includes(name)) return project
  // The project file mentions a file in several lines that refer to each other by id. Each of them
  // is copied with the same new id, so the copies refer to each other too.
  return project.replace(/^.*capacitor\.config\.json.*\n/gm, line => {
    const added = line
      .replaceAll('capacitor.config.json', name)
      .replace('text.json', type)
      .replaceAll('2058CBB4', id)
    // The original line stays, as Capacitor's own settings file is still needed.
    return line + added
  })
}
