/** Whether a version like 1.1.10 comes after another one, like 1.1.6. */
export function isNewerVersion(version: string, than: string) {
  const [ours, theirs] = [version, than].map(text => text.split('.').map(Number))
  const length = Math.max(ours!.length, theirs!.length)
  for (let part = 0; part < length; part++) {
    const difference = (ours![part] || 0) - (theirs![part] || 0)
    if (difference !== 0) return difference > 0
  }
  return false
}
