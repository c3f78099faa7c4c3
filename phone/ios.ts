import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { oldest } from '../scripts/oldest-browsers.ts'
import { AppConstants } from '../src/model/edition.ts'
import { config, keyFiles } from './config.ts'
import { buildNumber, copy, edit, insert, removeFrom, replace } from './project-files.ts'

const reasons = {
  NSCameraUsageDescription: 'You can put photos on your cards.',
  NSMicrophoneUsageDescription: 'You can record your voice and compare it.',
  NSPhotoLibraryUsageDescription: 'You can put pictures on your cards.',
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

export function prepareIos({ hostname }: URL) {
  const root = join(config.ios!.path!, 'App')
  const app = join(root, 'App')
  removeFrom(join(app, 'public'), /\.(br|gz)$/)
  const pictures = join(app, 'Assets.xcassets')
  copy('phone/icon.png', join(pictures, 'AppIcon.appiconset/AppIcon-512@2x.png'))
  for (const number of ['', '-1', '-2']) {
    copy('phone/splash.png', join(pictures, `Splash.imageset/splash-2732x2732${number}.png`))
  }
  const info = join(app, 'Info.plist')
  for (const [key, reason] of Object.entries(reasons)) {
    insert(info, `\t<key>${key}</key>\n\t<string>${reason}</string>\n`, '</dict>\n</plist>')
  }
  insert(info, linkTypes, '</dict>\n</plist>')
  insert(join(app, 'AppDelegate.swift'), tokenHandlers, '\n}')

  const project = join(root, 'App.xcodeproj/project.pbxproj')
  replace(project, /(?<=MARKETING_VERSION = )[^;]+/g, AppConstants.version)
  replace(project, /(?<=CURRENT_PROJECT_VERSION = )\d+/g, String(buildNumber(AppConstants.version)))
  replace(project, /(?<=IPHONEOS_DEPLOYMENT_TARGET = )[\d.]+/g, String(oldest.safari))
  replace(join(root, 'Podfile'), /(?<=platform :ios, ')[\d.]+/, String(oldest.safari))
  copy('phone/ios/PrivacyInfo.xcprivacy', join(app, 'PrivacyInfo.xcprivacy'))
  edit(project, text => withFile(text, 'PrivacyInfo.xcprivacy', '2058CBB6'))
  const hasPush = existsSync(keyFiles.ios)
  writeFileSync(join(app, 'App.entitlements'), entitlements(hostname, hasPush))
  edit(project, text =>
    text.includes('CODE_SIGN_ENTITLEMENTS')
      ? text
      : text.replace(
          /^(\t*)INFOPLIST_FILE = /gm,
          '$1CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n$&',
        ),
  )
  if (!hasPush) return
  copy(keyFiles.ios, join(app, 'GoogleService-Info.plist'))
  edit(project, text => withFile(text, 'GoogleService-Info.plist', '2058CBB5'))
}

/** Adds a file to the project, wherever the settings file is listed. Each file needs its own id. */
function withFile(project: string, name: string, id: string) {
  if (project.includes(name)) return project
  return project.replace(/^.*capacitor\.config\.json.*\n/gm, line => {
    const added = line
      .replaceAll('capacitor.config.json', name)
      .replace('text.json', 'text.plist.xml')
      .replaceAll('2058CBB4', id)
    return line + added
  })
}
