/*
 * Lists common problems with a question and opens a form already filled in for the chosen one. A
 * click leads to `write`, whose form hands its texts to the method `send`; the imported function
 * of the same name wraps that call and reports the outcome. Success closes the list as well,
 * failure leaves it open.
 */
import { html } from 'lit'
import { customElement } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import type { Id } from '../../../shared/records/fields'
import { type MessageKey, text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { currentUser, userId } from '../../core/session'
import { platform } from '../../device/platform'
import { openKept } from '../../frame/kept-form'
import { call } from '../../remote'
import { Dialog } from '../../widgets/dialogs/dialog'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import { fill } from '../../widgets/tell'
import { emailField, send } from './feedback'

/** Common problems with questions. The last one has no text, so that the learner can describe the problem. */
const issues: readonly (readonly [title: MessageKey, description?: MessageKey])[] = [
  ['issueImages', 'issueImagesDetail'],
  ['issueGrammar', 'issueGrammarDetail'],
  ['issueWrongAnswer', 'issueWrongAnswerDetail'],
  ['issueQuestionUnclear', 'issueQuestionUnclearDetail'],
  ['issueRepeated', 'issueRepeatedDetail'],
  ['issueHintUnclear', 'issueHintUnclearDetail'],
  ['issueSpam', 'issueSpamDetail'],
  ['issueInappropriate', 'issueInappropriateDetail'],
  ['issueOther'],
]

@customElement('app-issues')
class Issues extends Dialog {
  /**
   * Set by `reportQuestion` before the dialog is shown. Without it, the report carries '-1'.
   */
  cardId?: Id

  override heading = text('reportIssues')
  protected override look = 'page' as const

  /**
   * The last entry has no description, so its second line is empty.
   */
  protected override content() {
    return html`<div class="list" role="list">
      ${issues.map(
        ([title, description]) => html`<app-list-item
          more
          heading=${text(title)}
          text=${description ? text(description) : ''}
          @click=${() => this.write(title, description)}
        ></app-list-item>`,
      )}
    </div>`
  }

  /** Back leads from the form to the list. After sending, both close. */
  private write(title: MessageKey, description?: MessageKey) {
    // Shared by title and description; the email field brings its own message.
    const missing = text('feedbackFieldsEmpty')
    const form = {
      heading: text('reportIssues'),
      action: { icon: 'send' as const, label: text('send') },
      fields: [
        emailField(),
        { label: text('title'), value: description && text(title), missing },
        { label: text('description'), rows: 4, value: description && text(description), missing },
      ],
    }
    // The key joins card and problem, for example `report 42 issueSpam`, so each pair has a form
    // of its own. The texts arrive in the order of the fields, which must stay that of the
    // parameters of `this.send`: email, title, description.
    return openKept(`report ${this.cardId} ${title}`, form, async (...texts) => {
      const isSent = await send(() => this.send(...texts.map(typed => typed.trim())))
      if (isSent) this.hide()
      // Tells the form whether the report went out.
      return isSent
    })
  }

  /**
   * The defaults turn missing texts into empty ones. The platform is 1 for iOS and 0 for
   * everything else, so Android and the browser look alike here.
   */
  private send(email = '', title = '', description = '') {
    const report = {
      userId: userId(),
      cardId: this.cardId ?? '-1',
      appId: appId(),
      title,
      description,
      email,
      userName: currentUser().name,
      platform: platform() === 'ios' ? 1 : 0,
      appName: EditionConfig.appName,
    }
    // Returned, not caught, so that a failure reaches the surrounding `send`.
    return call('sendFeedback', report, { loading: false })
  }

  static override styles = [Dialog.styles, list]
}

/** Opens the list of problems that can be reported about a question. */
export const reportQuestion = (cardId: Id) => fill(new Issues(), { cardId }).show()
