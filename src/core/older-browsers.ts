// Methods of lists that some browsers lack in which the app can work (see `scripts/oldest-browsers.ts`).
// Import this first in the page and in the worker.

const methods = {
  toSorted<T>(this: readonly T[], compare?: (a: T, b: T) => number) {
    return [...this].sort(compare)
  },
  toReversed<T>(this: readonly T[]) {
    return [...this].reverse()
  },
  toSpliced<T>(this: readonly T[], ...change: [start: number, count: number, ...items: T[]]) {
    const copy = [...this]
    copy.splice(...change)
    return copy
  },
  with<T>(this: readonly T[], index: number, value: T) {
    const copy = [...this]
    copy[index < 0 ? copy.length + index : index] = value
    return copy
  },
}

for (const [name, value] of Object.entries(methods)) {
  if (name in Array.prototype) continue
  Object.defineProperty(Array.prototype, name, { value, configurable: true, writable: true })
}

export {}
