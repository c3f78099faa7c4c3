/*
 * Draws a ring of coloured arcs with a legend below or beside it. Both come from segments in the
 * same order, but a segment without size has no arc and keeps its entry in the legend. The drawing
 * is hidden from screen readers, so the labels must carry the figures.
 */
import { css, html, LitElement, svg } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import '../../widgets/signs/icons'
import type { IconName } from '../../widgets/signs/icons'

export interface Segment {
  /** The segment's size, relative to the sum of all sizes. */
  readonly size: number
  /**
   * Used for the arc's stroke and the icon's style, so any CSS colour works, variables in the
   * style included.
   */
  readonly color: string
  readonly label: string
  /** Distinguishes the segments for people who can't tell the colours apart. */
  readonly icon: IconName
}

/** A pie chart with a legend. Slotted content is shown in its centre. */
@customElement('app-pie')
export class Pie extends LitElement {
  @property({ attribute: false }) segments: readonly Segment[] = []

  protected override render() {
    return html`<div class="pie">
        <svg viewBox="0 0 100 100" aria-hidden="true">
          <circle cx="50" cy="50" r="40" />
          ${this.slices()}
        </svg>
        <slot></slot>
      </div>
      <ul>
        ${this.segments.map(
          ({ color, icon, label }) => html`<li>
            <app-icon name=${icon} style="color: ${color}"></app-icon>${label}
          </li>`,
        )}
      </ul>`
  }

  /**
   * Each arc is a whole circle of which one dash is visible. Sizes 1 and 3 make a whole of 4: the
   * first arc has length 25 and offset 0, the second length 75 and offset 75 - 100 = -25, so it
   * begins where the first ends.
   */
  private slices() {
    const whole = this.segments.reduce((sum, { size }) => sum + size, 0)
    let start = 0
    return this.segments.map(({ size, color }) => {
      // Also avoids dividing 0 by 0 when all sizes are 0; only the grey ring remains then.
      if (size <= 0) return ''
      const part = (size * 100) / whole
      start += part
      // pathLength makes the circle 100 units long, so dashes are percentages. The svg tag is
      // needed for elements of the SVG namespace.
      return svg`<circle
        cx="50" cy="50" r="40" pathLength="100"
        stroke=${color} stroke-dasharray="${part} 100" stroke-dashoffset=${part - start}
      />`
    })
  }

  /**
   * A circle's path starts on the right, so the drawing is turned back by 90 degrees to start at
   * the top. With radius 40 and stroke 18 the ring reaches 49, just inside the box of 100.
   */
  static override styles = css`
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: center;
      gap: var(--space-4) var(--space-5);
    }
    .pie {
      position: relative;
      display: grid;
      place-items: center;
      width: var(--pie-size, 9rem);
      aspect-ratio: 1;
    }
    svg {
      position: absolute;
      inset: 0;
      transform: rotate(-90deg);
    }
    circle {
      fill: none;
      stroke-width: 18;
    }
    circle:first-child {
      stroke: var(--color-sunken);
    }
    ul {
      display: grid;
      gap: var(--space-3);
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      font-variant-numeric: tabular-nums;
    }
    app-icon {
      flex: none;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-pie': Pie
  }
}
