import { ask, call, copyPicture } from '../../remote'
import { LoadOnce } from '../sync/load-once'

const offered = new LoadOnce(async () => {
  await ask('findPictures', { words: '', page: 0 })
  return true
})

/** Pictures of the web, which the service finds and copies where it was told how. */
export const pictureSearch = {
  isOffered: () => offered.get('').catch(() => false),
  /** Addresses of pictures, page by page; none after the last. */
  find: (words: string, page: number) => call('findPictures', { words, page }),
  /** Returns the path by which records name the copy. */
  copy: copyPicture,
}
