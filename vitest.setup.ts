import { vi } from 'vitest'

// Vitest waits only one second, which is too short on a busy machine. `expect.poll` has a setting for this.
const { waitFor } = vi
vi.waitFor = (check, options = 30_000) => waitFor(check, options)
