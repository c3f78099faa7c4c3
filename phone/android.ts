/*
 * Adapts an existing Android project to this app: its web files, colours, icons, manifest,
 * languages and version numbers. prepareAndroid does all of it in one pass, putting the constants
 * above into the project's files. Many steps look for a certain piece of text in a file, so they
 * depend on how the project's templates are written. The address passed in decides which web links
 * the app opens.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { version } from '../package.json'
import { oldest } from '../scripts/oldest-browsers.ts'
import { languageCodes } from '../shared/texts/index.ts'
import { config, dark, keyFiles } from './config.ts'
import { buildNumber, copy, edit, insert, removeFrom, replace } from './project-files.ts'

/**
 * Short names, which prepareAndroid completes with "android.permission." for the manifest.
 */
const permissions = ['RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS', 'POST_NOTIFICATIONS']

/** Without this, Android doesn't let the app open the camera app. */
const queries = `    <queries>
        <intent><action android:name="android.media.action.IMAGE_CAPTURE" /></intent>
    </queries>
`

/** Links to shared questions open the app. They consist of the service's address and the question. */
const links = `            <intent-filter android:autoVerify="true">
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="https" android:host="@string/service_host" android:path="/" />
            </intent-filter>
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="@string/custom_url_scheme" />
            </intent-filter>
`

/**
 * The drawable is the local_notification.xml that prepareAndroid copies, so the two names have to
 * stay the same.
 */
const messageIcon = `        <meta-data
            android:name="com.google.firebase.messaging.default_notification_icon"
            android:resource="@drawable/local_notification" />
`

/** The languages that learners can choose for this app in the settings of their phone. */
const languageList = `<?xml version="1.0" encoding="utf-8"?>
<locale-config xmlns:android="http://schemas.android.com/apk/res/android">
${languageCodes.map(code => `    <locale android:name="${code}" />\n`).join('')}</locale-config>
`

/** What lies behind the status bar and the navigation bar, beside the page. */
const barColors = ['windowBackground', 'statusBarColor', 'navigationBarColor']
  .map(name => `<item name="android:${name}">${dark}</item>\n        `)
  .join('')

export function prepareAndroid({ hostname }: URL) {
  const app = join(config.android!.path!, 'app')
  const main = join(app, 'src/main')
  const resources = join(main, 'res')
  // Android's build tool treats file.js and file.js.gz as duplicates.
  removeFrom(join(main, 'assets/public'), /\.(br|gz)$/)
  // The page ends at the system's bars, whose buttons would be invisible on its light parts.
  edit(join(main, 'assets/public/index.html'), text => text.replace(', viewport-fit=cover', ''))
  // The added items end with a line break and an indent, so that the item used as a mark stays on
  // a line of its own.
  insert(join(resources, 'values/styles.xml'), barColors, '<item name="android:background">@null')
  // This has to come before the copies below, because the pattern also matches the new launcher
  // icons, such as mipmap-xxxhdpi/ic_launcher.png. An old splash.png would also clash with
  // splash.xml, as Android names a drawable without its extension.
  removeFrom(resources, /^(drawable[^/]*.splash|mipmap-[a-z]+dpi.ic_launcher.*)\.png$/)
  copy('phone/android/splash.xml', join(resources, 'drawable/splash.xml'))
  copy('public/icons/icon-192.png', join(resources, 'drawable-xhdpi/splash_icon.png'))
  copy('phone/android/local_notification.xml', join(resources, 'drawable/local_notification.xml'))
  // One large size is enough, since Android scales it down for screens of lower density.
  for (const name of ['ic_launcher', 'ic_launcher_round']) {
    copy('public/icons/icon-192.png', join(resources, `mipmap-xxxhdpi/${name}.png`))
  }
  copy(
    'public/icons/icon-maskable-512.png',
    join(resources, 'mipmap-xxxhdpi/ic_launcher_foreground.png'),
  )

  const manifest = join(main, 'AndroidManifest.xml')
  for (const name of permissions) {
    const line = `<uses-permission android:name="android.permission.${name}" />`
    insert(manifest, `    ${line}\n`, '</manifest>')
  }
  insert(manifest, queries, '</manifest>')
  // The web filter takes its host from service.xml, written below, but custom_url_scheme isn't set
  // here and has to be in the project. A path of "/" still matches links with a question after it,
  // as Android leaves the query out of the comparison.
  insert(manifest, links, '        </activity>')
  insert(manifest, messageIcon, '    </application>')
  // The attribute points to the languages.xml written next; without that file the resource can't
  // be resolved and the build fails.
  insert(manifest, ' android:localeConfig="@xml/languages"', '\n        android:allowBackup')
  writeFileSync(join(resources, 'xml/languages.xml'), languageList)
  // hostname leaves out the port, which android:host doesn't accept.
  const host = `<resources>\n    <string name="service_host">${hostname}</string>\n</resources>\n`
  writeFileSync(join(resources, 'values/service.xml'), host)

  const levels = join(config.android!.path!, 'variables.gradle')
  // The lookbehind keeps "minSdkVersion = " in place, so just the digits change. The same goes for
  // the version fields below.
  replace(levels, /(?<=minSdkVersion = )\d+/, String(oldest.androidLevel))

  const gradle = join(app, 'build.gradle')
  replace(gradle, /(?<=versionName )"[^"]*"/, `"${version}"`)
  // Android compares versionCode, not versionName, to tell whether a package is an update, so a
  // newer version needs a higher number.
  replace(gradle, /(?<=versionCode )\d+/, String(buildNumber(version)))
  // The Firebase settings are optional: without the key file, the rest of the project is prepared
  // all the same.
  if (existsSync(keyFiles.android)) copy(keyFiles.android, join(app, 'google-services.json'))
}
