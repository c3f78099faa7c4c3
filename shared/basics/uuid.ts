/** Creates a unique id: 36 characters, a hyphen, and the time in milliseconds. */
export function newUuid(now = Date.now()) {
  // randomUUID is only available on HTTPS pages, but the app must also work on a local network.
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()
  const groups = [
    [0, 8],
    [8, 12],
    [12, 16],
    [16, 20],
    [20, 32],
  ] as const
  return `${groups.map(([from, to]) => digits.slice(from, to)).join('-')}-${now}`
}
