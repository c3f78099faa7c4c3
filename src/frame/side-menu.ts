/*
 * Draws the menu as a modal dialog that covers the page, with the profile on top, the entries
 * below and the version at the end. The element opens its dialog itself after the first render.
 * Taps, swipes and the dialog's own `close` event all lead to `closeMenu`, which forgets the
 * element and then calls its `close`. So closing should start at `closeMenu`: calling `close`
 * directly would leave the `menu-open` class until the dialog's event arrives.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { text } from '../../shared/texts'
import { buildTime, version } from '../core/build'
import { appId } from '../core/edition'
import { on } from '../core/events'
import { currentPlace, goTo } from '../core/places'
import { currentUser, userId } from '../core/session'
import { formatDayAndMonth } from '../core/time-ago'
import '../widgets/signs/badge'
import { controls } from '../widgets/controls/controls'
import '../widgets/signs/icons'
import '../widgets/people/profile'
import { closeMenu } from './menu'
import { menuItems } from './menu-items'
import { countMenuVisit, isTutorialNew } from './tutorial-hint'

/** The menu, which slides in from the left and pushes the page aside. The page is moved by `page.css`. */
@customElement('app-side-menu')
export class SideMenu extends LitElement {
  /**
   * Aborted in `close`, which ends the listener for changed learner data.
   */
  private readonly life = new AbortController()
  /** Whether the tutorial is marked as new. */
  @state() private isTutorialNew = false

  /**
   * The dialog also fires `close` after Escape, without a tap. When `closeMenu` itself closes the
   * dialog, that later event finds the variable already empty and calls `close` no second time.
   */
  protected override render() {
    return html`<dialog
      aria-label=${text('menu')}
      @click=${this.tap}
      @close=${closeMenu}
      @pointerdown=${this.beginSwipe}
      @pointerup=${this.endSwipe}
    >
      <nav>
        <button class="user" @click=${this.openProfile}>
          ${this.profile()}
        </button>
        ${menuItems().map(
          group => html`<div class="group">
            ${group.map(
              ({ icon, isTutorial, label, open }) => html`<button @click=${open}>
                <app-icon name=${icon}></app-icon>${label}
                ${isTutorial && this.isTutorialNew ? html`<app-badge dot></app-badge>` : nothing}
              </button>`,
            )}
          </div>`,
        )}
        <small class="version">${versionAndDay()}</small>
      </nav>
    </dialog>`
  }

  /**
   * Someone without a profile for this app is shown with level 1 and experience 0. An empty name
   * or picture falls through to the next choice because of `||`.
   */
  private profile() {
    const user = currentUser()
    const { level = 1, experience = 0 } = user.profiles.get(appId()) ?? {}
    return html`<app-profile
      user-id=${userId()}
      .name=${user.name || user.account}
      .picture=${user.avatar || user.facebookId}
      .level=${level}
      .experience=${experience}
    ></app-profile>`
  }

  protected override async firstUpdated() {
    // Somebody may have logged in in another window of the app.
    on('LearnerDataChangedEvent', () => this.requestUpdate(), this.life.signal)
    // `showModal` needs a dialog that is rendered and attached to the document, which is why it
    // isn't called in the constructor.
    this.renderRoot.querySelector('dialog')?.showModal()
    // Asked before this visit is counted, so that the count can't change the answer for the menu
    // now open. The menu is usable meanwhile, and the dot appears with a second render.
    this.isTutorialNew = await isTutorialNew()
    await countMenuVisit()
  }

  /** Also returns the focus to the menu button. */
  close() {
    // Without this, the listener would keep asking the removed element for updates.
    this.life.abort()
    this.renderRoot.querySelector('dialog')?.close()
    this.remove()
  }

  private openProfile() {
    // Needs no `closeMenu` of its own, since the click bubbles on to the dialog, where `tap`
    // closes the menu.
    goTo({ name: 'profile', user: currentUser(), previous: currentPlace() })
  }

  /** Closes the menu after a tap on an entry or beside the menu. */
  private tap(event: Event) {
    // The target may be the icon inside a button, hence `closest`. The area beside the entries
    // belongs to the dialog itself, while a tap on the version or on a gap within `nav` matches
    // neither test and leaves the menu open.
    const target = event.target as Element
    if (target.matches('dialog') || target.closest('button')) closeMenu()
  }

  private swipeFrom = 0

  private beginSwipe(event: PointerEvent) {
    this.swipeFrom = event.clientX
  }

  private endSwipe(event: PointerEvent) {
    // Only a move to the left counts: from 300 to 250 is 50 and closes, from 300 to 260 is 40 and
    // doesn't. A swipe to the right gives a negative number.
    if (this.swipeFrom - event.clientX > 40) closeMenu()
  }

  /**
   * `touch-action: pan-y` leaves sideways moves to the handlers above. Without it, the browser
   * could take over the gesture and send `pointercancel` in place of `pointerup`.
   */
  static override styles = [
    controls,
    css`
      /* Covers the whole page, so that swipes beside the entries reach the menu and not the browser. */
      dialog {
        width: 100vw;
        max-width: none;
        height: 100dvh;
        max-height: none;
        margin: 0;
        padding: 0;
        overflow: hidden;
        border: 0;
        background: rgb(19 23 49 / 20%);
        color: var(--color-on-dark);
      }
      dialog,
      dialog * {
        touch-action: pan-y;
      }
      dialog::backdrop {
        background: none;
      }
      @keyframes slide {
        from {
          transform: translateX(-100%);
        }
      }
      nav {
        display: flex;
        flex-direction: column;
        width: var(--menu-width);
        height: 100%;
        overflow: hidden auto;
        overscroll-behavior: contain;
        background: var(--color-dark);
        animation: slide var(--calm) var(--ease);
        padding: calc(var(--space-3) + var(--safe-top)) 0 calc(var(--space-4) + var(--safe-bottom));
      }
      .group {
        flex: none;
        padding: var(--space-2) 0;
        border-top: 1px solid var(--color-dark-raised);
      }
      button {
        display: flex;
        flex: none;
        align-items: center;
        gap: var(--space-4);
        width: 100%;
        min-height: 48px;
        padding: var(--space-1) var(--space-2) var(--space-1) var(--space-5);
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      .group app-icon {
        width: min(1.5em, 9vw);
        height: min(1.5em, 9vw);
      }
      /* With large text on a small phone. */
      @container (max-width: 12rem) {
        .group button {
          gap: var(--space-2);
          padding-left: var(--space-3);
        }
      }
      button:hover,
      button:active {
        background: var(--color-dark-raised);
      }
      :focus-visible {
        outline-offset: -3px;
      }
      .user {
        padding: 0;
      }
      app-profile {
        flex: 1;
        background: none;
      }
      small {
        color: var(--color-on-dark-soft);
        font-size: var(--text-s);
      }
      .version {
        margin-top: auto;
        padding: var(--space-4) var(--space-5) 0;
      }
    `,
  ]
}

/**
 * Noon without a time zone is read as local time, so the day shown is the one written in the build
 * time.
 */
function versionAndDay() {
  const [day = ''] = buildTime().split('/')
  return `${text('version')} ${version} - ${formatDayAndMonth(Date.parse(`${day}T12:00`))}`
}
