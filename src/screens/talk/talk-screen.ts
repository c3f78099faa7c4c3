import { css } from 'lit'
import { View } from '../../frame/view'

/** Styles of a screen that a talk fills. */
export const talkScreen = [
  View.styles,
  css`
    main {
      padding: 0;
      overflow: hidden;
    }
    main > app-talk {
      max-width: none;
    }
  `,
]
