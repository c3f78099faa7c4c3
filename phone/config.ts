import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { CapacitorConfig } from '@capacitor/cli'
import packages from '../package.json'
import { oldest } from '../scripts/oldest-browsers.ts'
import { appFolder, edition, editionName } from '../shared/editions/chosen.ts'

export const dark = '#131731'

/** The configuration files of the push service. Each edition has its own. */
export const keyFiles = {
  android: join('phone/keys', editionName, 'google-services.json'),
  ios: join('phone/keys', editionName, 'GoogleService-Info.plist'),
}

const names = Object.keys({ ...packages.dependencies, ...packages.devDependencies })

/**
 * The plug-in for push messages is left out if its keys are missing, since the app would crash at the
 * start.
 */
const pluginsFor = (platform: keyof typeof keyFiles) =>
  names.filter(name => name !== '@capacitor-firebase/messaging' || existsSync(keyFiles[platform]))

const folderOf = (platform: string) => platform + appFolder.replace('dist', '')

export const config: CapacitorConfig = {
  appId: edition.androidPackage,
  appName: edition.appName,
  webDir: appFolder,
  backgroundColor: dark,
  android: {
    path: folderOf('android'),
    includePlugins: pluginsFor('android'),
    minWebViewVersion: oldest.chrome,
  },
  // Shown by phones whose web view is older.
  server: { errorPath: 'old-phone.html' },
  ios: { path: folderOf('ios'), includePlugins: pluginsFor('ios') },
  // Otherwise Xcode confuses the plug-in's folder with that of a library.
  experimental: {
    ios: { spm: { packageOptions: { '@capacitor-firebase/messaging': { symlink: true } } } },
  },
  plugins: {
    LocalNotifications: { smallIcon: 'local_notification', iconColor: '#00a99e' },
    // No system notifications while the app is open: its bell shows them.
    FirebaseMessaging: { presentationOptions: [] },
    SystemBars: { insetsHandling: 'native', style: 'DARK' },
  },
}
