import { readdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

/** Does something with the files of the finished build: it gets their folder, and their paths in it. */
export function afterBuild(
  name: string,
  handler: (folder: string, paths: readonly string[]) => void | Promise<void>,
): Plugin {
  let folder = ''
  return {
    name,
    apply: 'build',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    closeBundle: {
      order: 'post',
      sequential: true,
      handler() {
        const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' })
        return handler(
          folder,
          paths.filter(path => statSync(join(folder, path)).isFile()),
        )
      },
    },
  }
}
