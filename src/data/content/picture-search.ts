import { ask, call, copyPicture } from '../../remote'
import { LoadOnce } from '../sync/load-once'

const offered = new LoadOnce(async () => {
  await ask('findPictures', { words: '', page: 0 })
  return true
})

/** Searches for pictures on the web. The service does this, and only if a search provider is configured. */
export const pictureSearch = {
  isOffered: () => offered.get('').catch(() => false),
  /** Returns the addresses of pictures by page; an empty list after the last one. */
  find: (words: string, page: number) => call('findPictures', { words, page }),
  /** Copies a picture to the service and returns the path that records use for it. */
  copy: copyPicture,
}
