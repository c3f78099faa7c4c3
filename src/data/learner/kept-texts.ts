import { KeptText } from '../../../shared/records'
import type { Owner } from '../sync/owner'

type Name = 'chosen topic' | 'counted cards' | 'done tasks' | 'recorded game' | 'test'

/** What this device remembers for the learner, by name. It isn't synchronised. */
export class KeptTexts {
  readonly store = this.owner.databases.learner.store(KeptText)

  constructor(private readonly owner: Owner) {}

  /** The id of a text, or a pattern for all texts of a learner. */
  idOf(name: Name | '%', userId = this.owner.userId) {
    return `${name} ${this.owner.appId} ${userId}`
  }

  async load(name: Name): Promise<string> {
    const [kept] = await this.store.load('id = ?', [this.idOf(name)])
    return kept?.content ?? ''
  }

  save(name: Name, content: string): Promise<void> {
    return this.store.save([KeptText.create({ id: this.idOf(name), content })])
  }
}
