/** Lets the learner choose a file or use the camera. Returns nothing if they cancel. */
export function pickFile(accept: string, camera = false): Promise<File | undefined> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept })
  if (camera) input.setAttribute('capture', 'environment')
  return new Promise(resolve => {
    input.addEventListener('change', () => resolve(input.files?.[0]))
    input.addEventListener('cancel', () => resolve(undefined))
    input.click()
  })
}
