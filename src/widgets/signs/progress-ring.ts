/*
 * Shows a share of 100 as a circle that fills clockwise from the top, with the percentage or a
 * tick in its middle. Each render limits the value once, then uses it with its fraction for the
 * arc and rounded for the texts. What is drawn in the middle is only the slot's fallback, so
 * content given by the user of the element takes its place.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import './icons'

/**
 * A progress ring, in percent, with a tick when it is full. The slot replaces its text, for instance by a
 * picture. `font-size` sets the size.
 */
@customElement('app-progress-ring')
export class ProgressRing extends LitElement {
  @property({ type: Number }) value = 0

  protected override render() {
    const percent = Math.min(100, Math.max(0, this.value))
    // A pathLength of 100 makes one unit of the dash equal one percent: 25 draws a quarter. The
    // gap of 200 is longer than the circle, so no second dash can begin. At 0 the arc must be
    // hidden, because round line caps would still paint a spot.
    return html`<div
      role="progressbar"
      aria-valuenow=${Math.round(percent)}
      aria-label=${text('percent', Math.round(percent))}
    >
      <svg viewBox="0 0 100 100" aria-hidden="true">
        <circle class="track" cx="50" cy="50" r="45" />
        <circle
          class="fill"
          cx="50"
          cy="50"
          r="45"
          pathLength="100"
          stroke-dasharray="${percent} 200"
          visibility=${percent > 0 ? 'inherit' : 'hidden'}
        />
      </svg>
      <slot>${
        percent >= 100
          ? html`<app-icon name="check"></app-icon>`
          : html`<span>${text('percent', Math.round(percent))}</span>`
      }</slot>
    </div>`
  }

  /**
   * An SVG circle starts at three o'clock, so the picture is turned back by a quarter to start at
   * twelve.
   */
  static override styles = css`
    :host {
      display: inline-block;
      width: 4em;
      height: 4em;
    }
    div {
      position: relative;
      display: grid;
      place-items: center;
      height: 100%;
    }
    svg {
      position: absolute;
      inset: 0;
      transform: rotate(-90deg);
    }
    circle {
      fill: none;
      stroke-width: 9;
      stroke-linecap: round;
    }
    .track {
      stroke: var(--color-sunken);
    }
    .fill {
      stroke: var(--progress-color, var(--color-theme));
      transition: stroke-dasharray 600ms var(--ease);
    }
    span {
      font-weight: var(--weight-bold);
      font-variant-numeric: tabular-nums;
    }
    app-icon {
      width: 2em;
      height: 2em;
      color: var(--color-right-text);
    }
    @media (prefers-reduced-motion: reduce) {
      .fill {
        transition: none;
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-progress-ring': ProgressRing
  }
}
