import { html } from 'lit'
import { pictureAddress } from '../../core/picture-address'
import { withEmoticons } from './emoticon-codes'

/** The text of an entry, with codes replaced by emoticons. */
export const written = (text: string) =>
  withEmoticons(text).map(part =>
    typeof part === 'string'
      ? part
      : html`<img
          src=${pictureAddress(part.picture)}
          lang="en"
          alt=${part.name}
          style="width: 1.25em; height: 1.25em; vertical-align: -0.25em"
        />`,
  )
