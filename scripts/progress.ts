const { stdout } = process

/**
 * Says in one line what the build is doing, which takes minutes the first time. Only terminals show its steps: logs get
 * the line once.
 */
export const progress = {
  begin() {
    if (!stdout.isTTY) console.log('Building the app …')
  },
  step(step: string) {
    if (stdout.isTTY) stdout.write(`\r\x1b[KBuilding the app: ${step} …`)
  },
  end() {
    if (stdout.isTTY) stdout.write('\r\x1b[K')
  },
}
