import type { Browser } from '@playwright/test'

/** One line of the table: our time against that of a baseline measured in the same run. */
export interface Row {
  name: string
  /** Milliseconds; absent for what stands by itself. */
  baseline?: number
  /** Milliseconds, or a figure in the `unit`. */
  ours: number
  /** How many times the baseline ours may take, or the most by itself. */
  aim: number
  /** KB where nothing else is said. */
  unit?: 'KB' | 's'
}

interface Surroundings {
  browser: Browser
  /** Serves the sources of the project, so that a page can import any of them. */
  address: string
}

export type Bench = (surroundings: Surroundings) => Promise<Row[]>

/** What the `measure` of a module answers that runs on an empty page. */
export async function measureOnPage<M extends { measure(): Promise<unknown> }>(
  { browser, address }: Surroundings,
  module: string,
) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  await page.goto(`${address}bench/page.html`)
  const measured = await page.evaluate(
    async path => ((await import(path)) as M).measure(),
    `/bench/${module}.ts`,
  )
  await page.close()
  return measured as Awaited<ReturnType<M['measure']>>
}

/** Hands a worker one message at a time, and answers its reply. */
export const askWorker = (worker: Worker) => (message: unknown) =>
  new Promise((resolve, reject) => {
    worker.onmessage = event => resolve(event.data)
    worker.onerror = event => reject(new Error(event.message))
    worker.postMessage(message)
  })

/** The median times of several runs in turn, so that a busy moment meets both sides. */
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
