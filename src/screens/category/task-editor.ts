/*
 * Keeps a draft of the task in `task`, which the three fields read and replace as the learner
 * types. The save button leads to `submit`, which checks the draft, hands it to the `save`
 * callback and closes the dialog if that answers true.
 */
import { html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../../texts'
import '../../widgets/button'
import { Dialog } from '../../widgets/dialog'
import '../../widgets/text-field'
import type { Task } from '../../data/content/tasks'
import { toast } from '../../widgets/toast'

/** Takes a text to speak or write about. It closes when `save` has answered that all went well. */
@customElement('app-task-editor')
export class TaskEditor extends Dialog {
  @property({ attribute: false }) save!: (task: Task) => Promise<boolean>

  @state() private task: Task = { title: '', description: '', content: '' }
  @state() private isSaving = false

  protected override look = 'page' as const

  protected override content() {
    return html`<div style="display: grid; gap: var(--space-4)">
      ${this.field('title', text('title'))} ${this.field('description', text('description'), 3)}
      ${this.field('content', text('content'), 10)}
    </div>`
  }

  /**
   * `name` picks both the value shown and the key replaced, so one method serves all three fields.
   * The spread keeps the other two.
   */
  private field(name: keyof Task, label: string, rows?: number) {
    return html`<app-text-field
      label=${label}
      .rows=${rows}
      .value=${this.task[name]}
      @input=${(event: Event) => {
        this.task = { ...this.task, [name]: (event.target as HTMLInputElement).value }
      }}
    ></app-text-field>`
  }

  protected override footer() {
    return html`<app-button
      icon="save"
      .state=${this.isSaving ? 'busy' : 'idle'}
      @click=${this.submit}
      >${text('save')}</app-button
    >`
  }

  private async submit() {
    // The description may stay empty. Title and content need more than spaces, but are passed on
    // untrimmed.
    const { title, content } = this.task
    if (!title.trim()) return toast(text('noTopicTitle'))
    if (!content.trim()) return toast(text('noContent'))
    // A second tap during saving would store the task twice.
    if (this.isSaving) return
    this.isSaving = true
    const isSaved = await this.save(this.task)
    this.isSaving = false
    // After false, the dialog stays open with the text still in it.
    if (isSaved) this.hide()
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-task-editor': TaskEditor
  }
}
