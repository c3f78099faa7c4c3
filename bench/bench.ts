import type { Browser, Page } from '@playwright/test'

/** One line of the results: our time compared with a baseline from the same run. */
export interface Row {
  name: string
  /** In milliseconds. Missing for results without a comparison. */
  baseline?: number
  /** In milliseconds, or in `unit`. */
  ours: number
  /** The allowed multiple of the baseline, or the maximum if there is none. */
  aim: number
  /** KB by default. */
  unit?: 'KB' | 's' | 'ms' | 'pupils' | 'passwords' | 'deadlocks'
}

interface BenchContext {
  browser: Browser
  /** The address of a server for the project's source, so that a page can import any module. */
  address: string
}

export type Bench = (context: BenchContext) => Promise<Row[]>

/** Runs the `measure` function of a module on an empty page, and returns its result. */
export async function measureOnPage<M extends { measure(...given: never[]): Promise<unknown> }>(
  { browser, address }: { browser: { newPage(): Promise<Page> }; address: string },
  module: string,
  ...given: Parameters<M['measure']>
) {
  const page = await browser.newPage()
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto(`${address}bench/page.html`)
  const measured = await page.evaluate(
    async ({ path, given }) => ((await import(path)) as M).measure(...(given as never[])),
    { path: `/bench/${module}.ts`, given },
  )
  await page.close()
  return measured as Awaited<ReturnType<M['measure']>>
}

/** Sends messages to a worker one at a time, and returns its replies. */
export const askWorker = (worker: Worker) => (message: unknown) =>
  new Promise((resolve, reject) => {
    worker.onmessage = event => resolve(event.data)
    worker.onerror = event => reject(new Error(event.message))
    worker.postMessage(message)
  })

/** The median times of several alternating runs, so that other load on the machine affects both sides. */
export async function compare(
  baseline: () => unknown,
  ours: () => unknown,
  runs = 9,
): Promise<{ baseline: number; ours: number }> {
  const times = { baseline: [] as number[], ours: [] as number[] }
  for (let run = 0; run < runs; run++) {
    times.baseline.push(await timeOf(baseline))
    times.ours.push(await timeOf(ours))
  }
  return { baseline: median(times.baseline), ours: median(times.ours) }
}

export async function timeOf(run: () => unknown) {
  const start = performance.now()
  await run()
  return performance.now() - start
}

export const median = (times: number[]) =>
  times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!
