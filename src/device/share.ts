import { toBase64 } from '../../shared/basics/base64'
import { text } from '../../shared/texts'
import { attempt, ui, withLoading } from '../core/ui'
import { isPhoneApp } from './platform'

export interface Shared {
  title: string
  text: string
  url?: string
}

export const sharing = {
  get isHere() {
    return isPhoneApp() || 'share' in navigator
  },

  /**
   * Shares a text, and a picture of `shown` if the device can share files. Browsers that can't share
   * copy the text instead.
   */
  async shareOrCopy(shared: Shared, shown?: Element | null) {
    if (sharing.isHere) return void (await sharing.share(shared, shown))
    const copy = [shared.text, shared.url].filter(Boolean).join('\n')
    if (await attempt(() => navigator.clipboard.writeText(copy))) ui.toast(text('copied'))
  },

  /** Returns whether the learner has shared it. */
  async share(shared: Shared, shown?: Element | null) {
    if (!sharing.isHere) return false
    const picture = shown && canSharePictures() ? await draw(shown) : undefined
    const isShared = isPhoneApp() ? shareInApp(shared, picture) : shareInBrowser(shared, picture)
    return isShared.then(
      () => true,
      () => false,
    )
  },
}

function canSharePictures() {
  const files = [new File([], 'picture.jpg', { type: 'image/jpeg' })]
  return isPhoneApp() || (navigator.canShare?.({ files }) ?? false)
}

function draw(shown: Element) {
  const drawn = async () => (await import('./screenshot')).drawPicture(shown)
  return withLoading(drawn).catch(error => {
    console.warn(error)
    return undefined
  })
}

async function shareInBrowser(shared: Shared, picture?: File) {
  const share = () => navigator.share(picture ? { ...shared, files: [picture] } : shared)
  try {
    await share()
  } catch (error) {
    // Browsers only allow this within a few seconds after a tap, and drawing may have taken longer.
    if ((error as Error).name !== 'NotAllowedError') throw error
    const answer = await ui.ask({
      title: text('shareTitle'),
      text: shared.text,
      buttons: [text('share')],
    })
    if (answer !== 0) throw error
    await share()
  }
}

async function shareInApp(shared: Shared, picture?: File) {
  const { Share } = await import('@capacitor/share')
  const files = picture && [await storeFile(picture)]
  await Share.share({ ...shared, dialogTitle: shared.title, files })
}

/** Other apps need a file. The device deletes it when it needs the space. */
async function storeFile(picture: File) {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const data = toBase64(new Uint8Array(await picture.arrayBuffer()))
  const file = { path: picture.name, data, directory: Directory.Cache }
  return (await Filesystem.writeFile(file)).uri
}
