import { readdirSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

/**
 * A plug-in that runs after the build. The function gets the output folder and the paths of the files
 * in it.
 */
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
      handler(error) {
        // The build says why it failed only if nothing fails here, too.
        if (error) return undefined
        const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' })
        return handler(
          folder,
          paths.filter(path => statSync(join(folder, path)).isFile()),
        )
      },
    },
  }
}
