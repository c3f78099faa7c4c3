/** What the work results in, or `otherwise` if that takes longer. The work goes on in the background. */
export const within = <T>(ms: number, work: Promise<T>, otherwise: T): Promise<T> =>
  Promise.race([work, new Promise<T>(resolve => setTimeout(resolve, ms, otherwise))])
