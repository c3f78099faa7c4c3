import { css, html } from 'lit'

const colors = ['pink', 'orange', 'green', 'blue', 'purple'] as const

/** Each piece flies from the middle to its place, which is a little irregular but always the same. */
const pieces = Array.from({ length: 30 }, (_, index) => {
  const angle = index * 2.4
  const distance = 84 + ((index * 7) % 10) * 8
  const height = Math.sin(angle) * distance
  return {
    color: colors[index % colors.length]!,
    x: Math.round(Math.cos(angle) * distance * 1.1),
    // Fewer fall down, where the text is.
    y: Math.round(height * (height > 0 ? 0.35 : 0.62)),
    turn: (index * 77) % 360,
  }
})

/** Confetti around the middle of the nearest positioned element. */
export const confetti = () =>
  html`<div class="confetti" aria-hidden="true">
    ${pieces.map(
      ({ color, x, y, turn }) =>
        html`<i style="--x: ${x}px; --y: ${y}px; --turn: ${turn}deg; background: var(--${color})"></i>`,
    )}
  </div>`

export const confettiLook = css`
  .confetti {
    position: absolute;
    top: 50%;
    left: 50%;
    pointer-events: none;
  }
  i {
    position: absolute;
    width: 10px;
    height: 6px;
    border-radius: 1px;
    transform: translate(var(--x), var(--y)) rotate(var(--turn));
    animation: burst 1100ms cubic-bezier(0.1, 0.8, 0.3, 1) both;
  }
  i:nth-child(3n) {
    width: 7px;
    height: 7px;
    border-radius: 50%;
  }
  @keyframes burst {
    from {
      opacity: 0;
      transform: translate(0, 0) rotate(0);
    }
    30% {
      opacity: 1;
    }
    70% {
      transform: translate(var(--x), calc(var(--y) - 20px)) rotate(calc(var(--turn) + 200deg));
    }
  }
`
