import { mediaAddress, wordSound } from '../../../shared/basics/media'
import { plainText } from '../../../shared/basics/plain-text'
import { speechPath } from '../../../shared/learning/speech'
import { LanguageId } from '../../../shared/records/codes'
import { databases } from '../sync/databases'
import { isMediaHere } from './files'

/** The words of the vocabulary have fewer. */
const mostWords = 5

/**
 * The path of the recording of a text, for devices that can't speak it. The content has recordings of what
 * is often heard, all in English, so there may be none.
 */
export async function findRecording(text: string, languageId: number): Promise<string | undefined> {
  if (languageId !== LanguageId.english) return undefined
  const paths = [...(await wordPaths(plainText(text))), speechPath(text)]
  for (const path of paths) if (await isMediaHere(mediaAddress(path))) return path
  return paths[0]
}

async function wordPaths(word: string) {
  if (word.split(' ').length > mostWords) return []
  const rows = await databases()
    .vocabulary.query(
      `SELECT CAST(mediaId AS TEXT) AS id FROM Language_${LanguageId.english} WHERE lower(word) = ?`,
      [word.toLowerCase()],
    )
    .catch(() => [])
  return rows.map(({ id }) => wordSound(`${id}.mp3`))
}
