import { tex } from '../../../shared/basics/tex'

/** The parts of MathJax that are used here. It is available as a global variable. */
interface MathJax {
  startup: {
    promise: Promise<void>
    output: { font: { CLASS: { dynamicFiles: Record<string, FontFile> } } }
  }
  _: { components: { package: { Package: { packages: Map<string, { hasFailed: boolean }> } } } }
  typesetPromise(elements: HTMLElement[]): Promise<void>
  typesetClear(elements: HTMLElement[]): void
  svgStylesheet(): HTMLStyleElement
}

interface FontFile {
  failed: boolean
  promise: Promise<void> | null
}

export interface Typesetter {
  /** Renders all formulas inside the element. */
  typeset(element: HTMLElement): Promise<void>
  /** The styles for rendered formulas, to be added to their shadow root. */
  styles: CSSStyleSheet
}

const home = new URL(`${import.meta.env.BASE_URL}mathjax`, document.baseURI).href

/** MathJax adds its own parts to the settings, so each start needs new ones. */
const settingsWith = (require: (address: string) => Promise<void>) => ({
  loader: {
    require,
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
})

let loading: Promise<Typesetter> | undefined

/** Loads the typesetter when the first formula is shown. If this fails, the next formula tries again. */
export function loadTypesetter() {
  loading ??= load().catch(error => {
    loading = undefined
    throw error
  })
  return loading
}

/** All files of MathJax that were asked for. */
const files: Promise<void>[] = []

/** Tries twice, since MathJax gives up the commands of an extension that gets lost. */
function loadFile(address: string) {
  const file = addScript(address).catch(() => addScript(address))
  files.push(file)
  return file
}

const addScript = (address: string) =>
  new Promise<void>((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address
    script.onload = () => resolve()
    script.onerror = () => reject(new Error(`${address} did not load`))
    document.head.append(script)
  })

async function load(): Promise<Typesetter> {
  const { formulaName } = await import('./formula-name')
  const mathjax = await startMathJax()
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
      const work = last.then(() => {
        forgetLosses(mathjax)
        return mathjax
          .typesetPromise([element])
          .then(() => nameFormulas(element))
          .finally(() => mathjax.typesetClear([element]))
      })
      last = work.catch(() => {})
      return work
    },
  }
}

async function startMathJax() {
  // Files for an earlier start would disturb this one, since all use the same global variable.
  await Promise.allSettled(files)
  const page = window as unknown as { MathJax: object }
  let hasFailed = false
  const failure = new Promise<never>((_, reject) => {
    page.MathJax = settingsWith(async address => {
      if (hasFailed) throw new Error('Another file is missing')
      await loadFile(address).catch(error => {
        reject(error)
        throw error
      })
    })
  })
  await loadFile(`${home}/startup.js`)
  const mathjax = page.MathJax as MathJax
  try {
    await Promise.race([mathjax.startup.promise, failure])
  } catch (error) {
    hasFailed = true
    throw error
  }
  return mathjax
}

/** Lets MathJax ask again for fonts that got lost, which it would never do by itself. */
function forgetLosses({ _, startup }: MathJax) {
  const { packages } = _.components.package.Package
  for (const [name, { hasFailed }] of packages) if (hasFailed) packages.delete(name)
  for (const file of Object.values(startup.output.font.CLASS.dynamicFiles)) {
    if (file.failed) Object.assign(file, { failed: false, promise: null })
  }
}
