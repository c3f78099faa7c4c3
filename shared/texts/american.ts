/**
 * The words that English spells in two ways, by their British and American letters. Pairs that some tell apart, such as
 * "story" and "storey", aren't among them.
 */
const spellings: readonly (readonly [british: string, american: string, beginnings: string])[] = [
  ['our', 'or', 'arm behavi col fav flav glam harb hon hum lab neighb od parl rum sav vap vig'],
  ['re(?=s?\\b|glass|piece)', 'er', 'calib cent fib lit lust met mit sab scept somb spect theat'],
  [
    'is(?=e|ing|a[bt])',
    'iz',
    `apolog author civil critic emphas equal final general harmon local maxim memor minim mobil modern national normal
    optim organ popular priorit public real recogn social special standard summar symbol sympath urban util visual`,
  ],
  ['ys(?=e|ing)', 'yz', 'anal paral'],
  ['ll(?=ed|ing|er|or|ous)', 'l', 'cance counse equa fue jewe labe marve mode quarre signa trave'],
  ['l(?=s?\\b|ment)', 'll', 'enro fulfi insta'],
  ['l(?=ful)', 'll', 'ski wi'],
  ['ence', 'ense', 'def lic off'],
  ['ogue', 'og', 'catal dial'],
  ['t\\b', 'ed', 'burn dream lean learn spoil'],
  ['t\\b', 'led', 'spel spil'],
  ['mme(?=s?\\b)', 'm', 'progra'],
]

/**
 * The keys become patterns without word boundaries, so they also match inside longer words:
 * "pyjamas" turns into "pajamas" and "greyhound" into "grayhound".
 */
const others: Readonly<Record<string, string>> = {
  ...{ aluminium: 'aluminum', cosy: 'cozy', doughnut: 'donut', grey: 'gray', jewellery: 'jewelry' },
  ...{ judgement: 'judgment', mould: 'mold', moustache: 'mustache', plough: 'plow' },
  ...{ pyjama: 'pajama', sceptic: 'skeptic', woollen: 'woolen', yoghurt: 'yogurt' },
}

/**
 * The order matters, because each rule works on the result of the one before. If the endings came
 * first, "jewellery" would lose an "l" and no longer match its own entry.
 */
const rules: readonly (readonly [RegExp, string])[] = [
  ...Object.entries(others).map(
    ([british, american]) => [new RegExp(british, 'g'), american] as const,
  ),
  ...spellings.map(([british, american, beginnings]) => {
    // Splits at line breaks too, since one list spans two lines. A blank at either end of a list
    // would add an empty alternative, and the ending would then be replaced after any letters.
    const before = beginnings.split(/\s+/).join('|')
    // The lookbehind keeps the beginning out of the match, so only the ending changes: in
    // "colour", "our" follows "col" and becomes "or". Nothing has to stand before the beginning,
    // so "discolour" changes as well.
    return [new RegExp(`(?<=${before})${british}`, 'g'), american] as const
  }),
]

/** English words in small letters, as Americans spell them. */
export const toAmerican = (words: string) =>
  rules.reduce((result, [british, american]) => result.replace(british, american), words)
