import { readFileSync } from 'node:fs'
import { expect, type Page } from '@playwright/test'

const bridge = 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js'

/** The plug-in methods that the app needs to start. */
const plugins = {
  AdMob: ['addListener', 'initialize', 'prepareInterstitial', 'showBanner', 'showInterstitial'],
  App: ['addListener', 'getLaunchUrl'],
  Browser: ['addListener', 'close', 'open'],
  Device: ['getId'],
  FirebaseMessaging: ['addListener', 'checkPermissions', 'getToken'],
  LocalNotifications: ['addListener', 'checkPermissions', 'getPending', 'requestPermissions'],
  Network: ['addListener', 'getStatus'],
  Preferences: ['get', 'set'],
}

interface Call {
  callbackId: string
  pluginId: string
  methodName: string
  options: { eventName?: string; url?: string }
}

/** Simulates Android's web view for the next pages, with plug-ins that record their calls. */
export async function enterShell(page: Page) {
  const asked: Call[] = []
  await page.exposeFunction('noteCall', (text: string) => asked.push(JSON.parse(text)))
  await page.addInitScript(fakeShell, plugins)
  await page.addInitScript(readFileSync(bridge, 'utf8'))
  return {
    asked,
    /** Waits for a call to a plug-in, and returns the last one. */
    async call(pluginId: string, methodName: string) {
      const find = () =>
        asked.findLast(call => call.pluginId === pluginId && call.methodName === methodName)
      await expect.poll(find).toBeDefined()
      return find()!.options
    },
    /** Fires an event of a plug-in. */
    async tell(pluginId: string, eventName: string, data: object) {
      const listeners = asked.filter(
        call => call.pluginId === pluginId && call.options.eventName === eventName,
      )
      for (const { callbackId, methodName } of listeners) {
        const news = { callbackId, pluginId, methodName, save: true, success: true, data }
        await page.evaluate(
          news => (globalThis as unknown as Shell).Capacitor.fromNative?.(news),
          news,
        )
      }
    },
  }
}

interface Shell {
  Capacitor: { fromNative?(result: object): void }
  noteCall(text: string): void
}

function fakeShell(known: Record<string, string[]>) {
  const PluginHeaders = Object.entries(known).map(([name, methods]) => ({
    name,
    methods: methods.map(method => ({
      name: method,
      rtype: method === 'addListener' ? 'callback' : 'promise',
    })),
  }))
  const answers: Record<string, object> = {
    checkPermissions: { display: 'prompt', receive: 'prompt' },
    getToken: { token: 'of this phone' },
    requestPermissions: { display: 'granted' },
    getId: { identifier: 'phone' },
    getPending: { notifications: [] },
    getStatus: { connected: true },
    get: { value: null },
  }
  const shell = globalThis as unknown as Shell
  const postMessage = (text: string) => {
    shell.noteCall(text)
    const { callbackId, methodName, pluginId } = JSON.parse(text)
    if (methodName === 'addListener') return
    const data = answers[methodName] ?? {}
    const result = { callbackId, pluginId, methodName, success: true, data }
    setTimeout(() => shell.Capacitor.fromNative?.(result))
  }
  const Plugins = Object.fromEntries(Object.keys(known).map(name => [name, {}]))
  Object.assign(shell, { Capacitor: { Plugins, PluginHeaders }, androidBridge: { postMessage } })
}
