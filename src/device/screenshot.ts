/**
 * Renders an element at double scale with modern-screenshot, copies the result onto a larger
 * canvas filled with the page colour, and encodes that as a JPEG file.
 */
const scale = 2
const margin = 16 * scale

/** Draws an element as it looks now, on the page's background. */
export async function drawPicture(element: Element) {
  const { domToCanvas } = await import('modern-screenshot')
  // An element with display: contents has no box to draw, so its first child stands in and must
  // exist.
  const isBox = getComputedStyle(element).display !== 'contents'
  const drawn = await domToCanvas(isBox ? element : element.firstElementChild!, {
    scale,
    timeout: 5000,
  })
  const canvas = document.createElement('canvas')
  canvas.width = drawn.width + 2 * margin
  canvas.height = drawn.height + 2 * margin
  const context = canvas.getContext('2d')!
  context.fillStyle = getComputedStyle(document.documentElement).getPropertyValue('--color-page')
  // JPEG has no transparency, so the fill comes before the drawing.
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(drawn, margin, margin)
  const picture = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.8))
  if (!picture) throw new Error('The picture is too large')
  return new File([picture], 'picture.jpg', { type: picture.type })
}
