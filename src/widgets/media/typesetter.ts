/** The parts of the typesetter that are used here; it puts itself into the window. */
interface MathJax {
  startup: { promise: Promise<void> }
  typesetPromise(elements: HTMLElement[]): Promise<void>
  typesetClear(elements: HTMLElement[]): void
  svgStylesheet(): HTMLStyleElement
}

export interface Typesetter {
  /** Draws every formula inside the element. */
  typeset(element: HTMLElement): Promise<void>
  /** What drawn formulas need in their own shadow root. */
  styles: CSSStyleSheet
}

const home = new URL(`${import.meta.env.BASE_URL}mathjax`, document.baseURI).href

const settings = {
  loader: {
    // Without these it would ask a public address.
    paths: { mathjax: home, fonts: `${home}/fonts`, 'mathjax-newcm': `${home}/font` },
    load: [
      'core',
      'input/tex',
      'input/mml',
      '[tex]/noerrors',
      'output/svg',
      'a11y/assistive-mml',
      'ui/safe',
    ],
  },
  tex: {
    inlineMath: [
      ['$', '$'],
      ['\\(', '\\)'],
    ],
    packages: { '[+]': ['noerrors'] },
    // These need fonts that the app doesn't have.
    autoload: { bbm: [], bboldx: [], dsfont: [], mhchem: [] },
  },
  output: { font: 'mathjax-newcm' },
  svg: {
    mtextInheritFont: true,
    displayOverflow: 'linebreak',
    linebreaks: { inline: true },
  },
  startup: { typeset: false },
}

let loading: Promise<Typesetter> | undefined

/** Loads the typesetter at the first formula; a failed load is tried again at the next. */
export function loadTypesetter() {
  loading ??= load().catch(error => {
    loading = undefined
    throw error
  })
  return loading
}

async function load(): Promise<Typesetter> {
  const page = window as unknown as { MathJax: object }
  page.MathJax = settings
  const script = document.createElement('script')
  script.src = `${home}/startup.js`
  await new Promise((resolve, reject) => {
    script.onload = resolve
    script.onerror = () => reject(new Error('The typesetter did not load'))
    document.head.append(script)
  })
  const mathjax = page.MathJax as MathJax
  await mathjax.startup.promise
  const styles = new CSSStyleSheet()
  styles.replaceSync(mathjax.svgStylesheet().textContent ?? '')

  let last = Promise.resolve()
  return {
    styles,
    typeset(element) {
      // It works on one request at a time. What it isn't told to forget it would draw again with the
      // next, and fail again where it failed.
      const work = last.then(() =>
        mathjax.typesetPromise([element]).finally(() => mathjax.typesetClear([element])),
      )
      last = work.catch(() => {})
      return work
    },
  }
}
