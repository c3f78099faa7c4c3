/** The parts of MathJax that the program for packing uses. */
declare module 'mathjax' {
  interface Found {
    math: string
    start: { n: number }
    end: { n: number }
    /** Null for an escaped sign, which isn't a formula. */
    display: boolean | null
  }
  const mathjax: {
    init(settings: object): Promise<unknown>
    tex2mmlPromise(formula: string): Promise<string>
    startup: { input: readonly [{ findMath(texts: readonly string[]): readonly Found[] }] }
  }
  export default mathjax
}
