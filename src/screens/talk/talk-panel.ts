import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Id } from '../../../shared/records/fields'
import type { Talk } from '../../data/people/talk'
import '../../frame/bell'
import { Dialog } from '../../widgets/dialogs/dialog'
import './talk'
import type { TalkView } from './talk'

/** Shows a discussion on top of any screen, below the content in `about`. */
@customElement('app-talk-panel')
export class TalkPanel extends Dialog {
  @property({ attribute: false }) talk!: Talk
  /** How the talk looks; `look` is that of the dialog. */
  @property({ reflect: true }) kind: TalkView['look'] = 'comments'
  @property({ attribute: false }) about?: unknown
  /** The comment that a notice is about. */
  @property() sought?: Id

  protected override look = 'page' as const

  protected override actions() {
    return html`<app-bell></app-bell>`
  }

  protected override content() {
    return html`<app-talk .talk=${this.talk} look=${this.kind} .sought=${this.sought}>${this.about}</app-talk>`
  }

  static override styles = [
    Dialog.styles,
    css`
      /* Keeps the header's height when somebody comes online. */
      :host([kind='chat']) {
        --heading-lines: 1;
      }
      .page .content {
        --end-room: 0px;
        padding: 0;
        overflow: hidden;
      }
      .page .content > app-talk {
        max-width: none;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-talk-panel': TalkPanel
  }
}
