import type { Plugin } from 'vite'

/** Lets all files of a part arrive before it is imported, and tells if it is missing (see `src/device/part-files.ts`). */
export function partFiles(): Plugin {
  return {
    name: 'part-files',
    apply: 'build',
    config: () => ({
      build: {
        modulePreload: {
          polyfill: false,
          // Vite leaves out the file itself if it needs no others.
          resolveDependencies: (file, needed) => (needed.length ? needed : [file]),
        },
      },
    }),
    transform: {
      filter: { id: /vite\/preload-helper/ },
      handler: code => `
        import { filesArrive, MissingPart } from '/src/device/part-files.ts'
        ${code.replace('export const __vitePreload', 'const load')}
        export const __vitePreload = async (run, paths) => {
          try {
            await filesArrive(paths)
            return await load(run, paths)
          } catch (error) {
            throw new MissingPart(error)
          }
        }`,
    },
  }
}
