/** A word as it stands in a text, without the signs around it. */
export const cleanWord = (word: string) =>
  word.replace(/[~@#$%^&*:;<>.,/{}+()"?=|!“”„«»…[\]]/g, ' ').trim()

/** Plurals and the like that no rule gives. */
const irregular: Record<string, string> = {
  children: 'child',
  feet: 'foot',
  geese: 'goose',
  knives: 'knife',
  leaves: 'leaf',
  loaves: 'loaf',
  men: 'man',
  mice: 'mouse',
  people: 'person',
  teeth: 'tooth',
  wolves: 'wolf',
  women: 'woman',
}

const endings: [RegExp, string][] = [
  [/['’]s?$/, ''],
  [/s$/, ''],
  [/ies$/, 'y'],
  [/es$/, ''],
  [/(.)\1ing$/, '$1'],
  [/ing$/, ''],
  [/ing$/, 'e'],
  [/(.)\1ed$/, '$1'],
  [/ed$/, ''],
  [/ed$/, 'e'],
]

/** What an English word may be listed as, the likeliest first: apples, apple. */
export function plainForms(word: string): string[] {
  const own = word.toLowerCase().replaceAll('’', "'")
  const others = endings.flatMap(([ending, plain]) =>
    ending.test(own) ? own.replace(ending, plain) : [],
  )
  return [...new Set([own, irregular[own] ?? own, ...others])].filter(form => form.length > 1)
}
