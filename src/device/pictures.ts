/** The maximum size in pixels. Larger pictures have no advantage on cards and in chats. */
const widest = 600
const highest = 800
const quality = 0.72

export const canReadClipboard = () => 'read' in (globalThis.navigator?.clipboard ?? {})

/** The picture in the clipboard, if there is one and the learner allows the app to read it. */
export async function copiedPicture(): Promise<Blob | undefined> {
  const items = await navigator.clipboard.read().catch(error => {
    if (error.name === 'NotAllowedError') return []
    throw error
  })
  for (const item of items) {
    const type = item.types.find(name => name.startsWith('image/'))
    if (type) return item.getType(type)
  }
  return undefined
}

/** Makes a smaller copy. This also removes metadata, such as the place where a photo was taken. */
export async function smallerPicture(file: Blob): Promise<Blob> {
  const address = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    const { naturalWidth, naturalHeight } = image
    const scale = Math.min(1, widest / naturalWidth, highest / naturalHeight)
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(naturalWidth * scale)
    canvas.height = Math.round(naturalHeight * scale)
    const context = canvas.getContext('2d')!
    // Otherwise transparent areas would become black.
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    return await new Promise((resolve, reject) => {
      const take = (copy: Blob | null) => (copy ? resolve(copy) : reject(new Error('No picture')))
      canvas.toBlob(take, 'image/jpeg', quality)
    })
  } finally {
    URL.revokeObjectURL(address)
  }
}
