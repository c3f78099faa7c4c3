import { tex } from '../../../shared/basics/tex'

/** The parts of MathJax that are used here. It is available as a global variable. */
interface MathJax {
  startup: { promise: Promise<void> }
  typesetPromise(elements: HTMLElement[]): Promise<void>
  typesetClear(elements: HTMLElement[]): void
  svgStylesheet(): HTMLStyleElement
}

export interface Typesetter {
  /** Renders all formulas inside the element. */
  typeset(element: HTMLElement): Promise<void>
  /** The styles for rendered formulas, to be added to their shadow root. */
  styles: CSSStyleSheet
}

const home = new URL(`${import.meta.env.BASE_URL}mathjax`, document.baseURI).href

const settings = {
  loader: {
    // By default, these files would be loaded from a public server.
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
  tex: { ...tex, packages: { '[+]': ['noerrors'] } },
  output: { font: 'mathjax-newcm' },
  svg: {
    mtextInheritFont: true,
    displayOverflow: 'linebreak',
    linebreaks: { inline: true },
  },
  startup: { typeset: false },
}

let loading: Promise<Typesetter> | undefined

/** Loads the typesetter when the first formula is shown. If this fails, the next formula tries again. */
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
  const [{ formulaName }] = await Promise.all([import('./formula-name'), mathjax.startup.promise])
  const styles = new CSSStyleSheet()
  styles.replaceSync(mathjax.svgStylesheet().textContent ?? '')

  /** Buttons don't say the MathML, which MathJax adds for screen readers. */
  function nameFormulas(element: HTMLElement) {
    for (const formula of element.querySelectorAll('mjx-assistive-mml > math')) {
      formula.setAttribute('aria-label', formulaName(formula))
      formula.setAttribute('lang', document.documentElement.lang)
    }
  }

  let last = Promise.resolve()
  return {
    styles,
    typeset(element) {
      // MathJax handles one request at a time. Finished formulas must be cleared, or it would render them
      // again and repeat their errors.
      const work = last.then(() =>
        mathjax
          .typesetPromise([element])
          .then(() => nameFormulas(element))
          .finally(() => mathjax.typesetClear([element])),
      )
      last = work.catch(() => {})
      return work
    },
  }
}
