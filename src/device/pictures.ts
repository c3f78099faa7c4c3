/** What a card or a talk has room for; a larger picture only costs time. */
const widest = 600
const highest = 800
const quality = 0.72

export const canReadClipboard = () => 'read' in (globalThis.navigator?.clipboard ?? {})

/** The picture that was copied last, if that is what was copied. */
export async function copiedPicture(): Promise<Blob | undefined> {
  for (const item of await navigator.clipboard.read()) {
    const type = item.types.find(name => name.startsWith('image/'))
    if (type) return item.getType(type)
  }
  return undefined
}

/** A copy that is quick to send. Nothing else of the file stays, such as where a photo was taken. */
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
    // What was transparent would turn black.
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
