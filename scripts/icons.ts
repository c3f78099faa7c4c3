import type { Plugin } from 'vite'

/** What only people who edit an icon need, and spaces that separate nothing. */
const spare = /<!--.*?-->|(class|xmlns)=\\".*?\\"|(\\n| )+(?=[<>"])/g

/** Makes the files of icons smaller. */
export function icons(): Plugin {
  return {
    name: 'icons',
    apply: 'build',
    transform: {
      filter: { id: /lucide-static\/.*\.svg\?raw$/ },
      handler: code => code.replace(spare, '').replace(/(\\n| )+/g, ' '),
    },
  }
}
