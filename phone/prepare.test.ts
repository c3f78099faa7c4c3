/*
 * Runs Capacitor's real commands in a temporary folder that looks like the repository, and then
 * reads the projects they generate. The sources are linked into it, while the built pages and the
 * keys are tiny files written by the test. The general edition is added and then synced, so the
 * preparation runs twice on the same project; counts of one show that the second run repeats
 * nothing. The listening edition, which has no keys, comes last.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { languageCodes } from '../shared/texts'

/**
 * A new name for each run, so that no project of an earlier run is found.
 */
const folder = mkdtempSync(join(tmpdir(), 'phone-'))
// Removes the links themselves, not the files of the repository they lead to.
afterAll(() => rmSync(folder, { recursive: true }))

const read = (path: string) => readFileSync(join(folder, path), 'utf8')

/**
 * Makes the parent folders too: '..' takes the file's name off the path.
 */
function write(path: string, text: string) {
  mkdirSync(join(folder, path, '..'), { recursive: true })
  writeFileSync(join(folder, path), text)
}

/** Runs Capacitor for an edition, as developers do. It needs a newer Node.js than the app. */
function cap(edition: string, ...words: string[]) {
  // The linked files include no .env file, so the address has to come from here. Without it,
  // prepare.ts would stop with an error.
  const env = {
    ...process.env,
    EDITION: edition,
    VITE_SERVICE_URL: 'https://study.example.org/',
    CAPACITOR_TELEMETRY: 'false',
  }
  // npx fetches this Node.js and runs cap with it; '--yes' keeps it from waiting for an answer.
  const command = ['--yes', '-p', 'node@24', 'cap', ...words]
  // Throws if the command fails, which fails the test. The output is kept for that error.
  execFileSync('npx', command, { cwd: folder, env, stdio: 'pipe' })
}

/** Windows makes links only for administrators. */
const linked = test.skipIf(process.platform === 'win32')

linked(
  'the projects for phones are those of the edition, and know its links, version and keys',
  () => {
    // Linked one by one, since phone has to be a real folder: through a link to the whole folder,
    // the keys below would be written into the repository.
    const own = [
      'android',
      'ios',
      'prepare.ts',
      'android.ts',
      'ios.ts',
      'config.ts',
      'project-files.ts',
    ]
    mkdirSync(join(folder, 'phone'))
    for (const name of [...own, 'icon.png', 'splash.png']) {
      symlinkSync(resolve('phone', name), join(folder, 'phone', name))
    }
    for (const name of ['node_modules', 'package.json', 'capacitor.config.js', 'public']) {
      symlinkSync(resolve(name), join(folder, name))
    }
    // The repository's own page, since a check below looks at its copy in the app.
    write('dist/index.html', readFileSync('index.html', 'utf8'))
    write('dist-listening/index.html', '<head></head>')
    // The preparation for iOS only asks whether its key file exists and copies it, so the contents
    // don't matter. Only the general edition gets keys.
    write('phone/keys/general/google-services.json', '{}')
    write('phone/keys/general/GoogleService-Info.plist', '<plist/>')

    cap('general', 'add', 'android')
    cap('general', 'sync', 'android')
    const app = 'android/app/src/main'
    const manifest = read(`${app}/AndroidManifest.xml`)
    // Splitting at a text that occurs once gives two parts. The second argument of expect names
    // the text if the check fails.
    for (const once of [
      'IMAGE_CAPTURE',
      'service_host',
      'custom_url_scheme',
      'RECORD_AUDIO',
      '@xml/languages',
    ]) {
      expect(manifest.split(once), once).toHaveLength(2)
    }
    expect(read(`${app}/res/values/styles.xml`).split('windowBackground')).toHaveLength(2)
    expect(read(`${app}/assets/public/index.html`)).not.toContain('viewport-fit')
    expect(read(`${app}/res/values/service.xml`)).toContain('>study.example.org<')
    expect(read(`${app}/java/com/tavrin/vek/MainActivity.java`)).toMatch(
      /^package com\.tavrin\.vek;/,
    )
    const gradle = read('android/app/build.gradle')
    const levels = read('android/variables.gradle')
    expect(levels).toMatch(/minSdkVersion = 24\s+compileSdkVersion = 36\s+targetSdkVersion = 36/)
    expect(gradle).toContain(`versionName "${JSON.parse(read('package.json')).version}"`)
    expect(read('android/app/capacitor.build.gradle')).toContain('firebase-messaging')
    expect(existsSync(join(folder, 'android/app/google-services.json'))).toBe(true)

    cap('general', 'add', 'ios')
    cap('general', 'sync', 'ios')
    const project = read('ios/App/App.xcodeproj/project.pbxproj')
    // With the comma, this matches the entry in the list of resources, but not the definition of
    // that entry.
    expect(project.match(/GoogleService-Info\.plist in Resources \*\/,/g)).toHaveLength(1)
    expect(project.match(/PrivacyInfo\.xcprivacy in Resources \*\/,/g)).toHaveLength(1)
    expect(project.match(/InfoPlist\.xcstrings in Resources \*\/,/g)).toHaveLength(1)
    expect(project).toContain(`knownRegions = (${languageCodes.join(', ')}, Base, );`)
    // Version 1.1.6 as a build number, once for each of two build configurations. It has to change
    // here with the version in package.json.
    expect(project.match(/CURRENT_PROJECT_VERSION = 10106;/g)).toHaveLength(2)
    // Finds any target other than 16.4, so all of them have to be right.
    expect(project).not.toMatch(/IPHONEOS_DEPLOYMENT_TARGET = (?!16\.4;)/)
    expect(project.match(/CODE_SIGN_ENTITLEMENTS = App\/App\.entitlements;$/gm)).toHaveLength(2)
    // Both permissions, in this order: links to the host of VITE_SERVICE_URL, and push messages,
    // since the keys exist.
    expect(read('ios/App/App/App.entitlements')).toMatch(
      /applinks:study\.example\.org<[\s\S]*aps-env/,
    )
    const info = read('ios/App/App/Info.plist')
    expect(info.match(/CFBundleURLSchemes/g)).toHaveLength(1)
    // Without scenes, the app doesn't start on current versions of iOS.
    expect(info).toContain('.SceneDelegate</string>')
    expect(read('ios/App/App/AppDelegate.swift').match(/didRegisterForRemote/g)).toHaveLength(1)

    // Without its keys, the plug-in for push messages would make the app crash at the start.
    cap('listening', 'add', 'android')
    // The folder's name gets its ending from dist-listening, so the editions don't overwrite each
    // other's projects.
    expect(read('android-listening/app/build.gradle')).toContain('"com.tavrin.vek.english"')
    expect(read('android-listening/app/capacitor.build.gradle')).not.toContain('firebase-messaging')
    // Runs many programs, one after another.
  },
  600_000,
)
