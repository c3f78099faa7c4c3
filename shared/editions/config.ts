import { edition } from './chosen'

/** Set when the app is built; empty when the code runs in Node. */
export const buildSettings: Record<string, string | undefined> = import.meta.env ?? {}

/**
 * The edition's switches, which the build replaces by their values. It finds them where they are written like
 * `EditionConfig.appId`. Tests change this copy.
 */
export const EditionConfig = /* @__PURE__ */ Object.assign({}, edition)

/** Whether questions can be asked by sound. */
export const isListeningEdition = () => EditionConfig.appMode === 'language'
