import { text } from '../../../shared/texts'
import { pickFile } from '../../device/pick-file'
import { canReadClipboard, copiedPicture, smallerPicture } from '../../device/pictures'
import { OptionSheet } from '../dialogs/option-sheet'
import { toast } from '../dialogs/toast'
import type { IconName } from '../signs/icons'
import { fill } from '../tell'

export interface PictureSource {
  label: string
  icon: IconName
  take(): Promise<Blob | undefined>
}

/**
 * Lets the learner choose, take or paste a picture. Returns a smaller copy, or nothing if they cancel.
 * Use `learner().uploads.add` to store it.
 */
export async function choosePicture(): Promise<Blob | undefined> {
  const picture = await pickPicture()
  return picture && preparePicture(picture)
}

/** Reduces the size of a picture. */
export const preparePicture = (picture: Blob) => readable(() => smallerPicture(picture))

/** Like `choosePicture`, but returns the original picture. */
export async function pickPicture(...more: PictureSource[]): Promise<Blob | undefined> {
  const hasCamera = matchMedia('(pointer: coarse)').matches
  const sources: PictureSource[] = [
    { label: text('pickFromLibrary'), icon: 'picture', take: () => pickFile('image/*') },
  ]
  if (hasCamera) {
    sources.push({
      label: text('pickFromCamera'),
      icon: 'camera',
      take: () => pickFile('image/*', true),
    })
  }
  if (canReadClipboard()) {
    sources.push({ label: text('pastePicture'), icon: 'paste', take: copiedPicture })
  }
  return readable(() => choose([...sources, ...more]))
}

async function readable<T>(take: () => Promise<T>): Promise<T | undefined> {
  try {
    return await take()
  } catch (error) {
    console.warn('No picture:', error)
    toast(text('pictureUnreadable'))
    return undefined
  }
}

/** While the dialog is open, a picture can also be pasted with the keyboard. */
async function choose(sources: PictureSource[]): Promise<Blob | undefined> {
  const sheet = new OptionSheet()
  fill(sheet, { heading: text('picture'), options: sources })
  const chosen = sheet.show()
  let pasted: Blob | undefined
  const paste = ({ clipboardData }: ClipboardEvent) => {
    pasted = [...(clipboardData?.files ?? [])].find(({ type }) => type.startsWith('image/'))
    if (pasted) sheet.hide()
  }
  document.addEventListener('paste', paste, { signal: sheet.signal })
  const position = await chosen
  if (pasted || position === undefined) return pasted
  const picture = await sources[position]!.take()
  if (!picture && sources[position]!.icon === 'paste') toast(text('nothingToPaste'))
  return picture
}
