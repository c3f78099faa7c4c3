import { html } from 'lit'
import { withEmoticons } from '../../texts/emoticons'
import { pictureAddress } from '../../texts/pictures'

/** What somebody wrote, as text, with pictures in place of codes. */
export const written = (text: string) =>
  withEmoticons(text).map(part =>
    typeof part === 'string'
      ? part
      : html`<img
          src=${pictureAddress(part.picture)}
          alt=${part.code}
          style="width: 1.25em; height: 1.25em; vertical-align: -0.25em"
        />`,
  )
