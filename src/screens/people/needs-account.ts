import { html } from 'lit'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import '../../widgets/controls/button'
import '../../widgets/layout/message'
import type { IconName } from '../../widgets/signs/icons'

/** What stands in place of something that only learners with an account have. */
export const needsAccount = (icon: IconName) =>
  html`<app-empty icon=${icon} text=${text('loginRequired')}>
    <app-button @click=${() => panels.login({})}>${text('login')}</app-button>
  </app-empty>`
