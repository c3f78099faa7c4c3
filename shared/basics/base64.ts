export function toBase64(bytes: Uint8Array) {
  let characters = ''
  // Functions take a limited number of arguments.
  const pieceLength = 0x8000
  for (let start = 0; start < bytes.length; start += pieceLength) {
    characters += String.fromCharCode(...bytes.subarray(start, start + pieceLength))
  }
  return btoa(characters)
}
