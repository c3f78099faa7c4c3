/**
 * The words that English spells in two ways, by their British and American letters. Pairs that some tell apart, such as
 * "story" and "storey", aren't among them.
 */
const spellings: readonly (readonly [british: string, american: string, beginnings: string])[] = [
  [
    'our',
    'or',
    `arm behavi cand clam col demean enam endeav fav ferv flav glam harb hon hum lab neighb od parl ranc rig rum sav
    savi splend succ tum val vap vig`,
  ],
  ['re(?=s?\\b|glass|piece)', 'er', 'calib cent fib lit lust meag met sab scept somb spect theat'],
  [
    'is(?=e|ing|a[bt])',
    'iz',
    `apolog author capital categor character civil colon commercial critic custom emphas equal fertil final general
    harmon hospital hypnot ideal immun initial legal local maxim memor minim mobil modern national neutral normal optim
    organ patron penal personal polar popular priorit privat public real recogn sanit scrutin social special stabil
    standard steril summar symbol sympath synchron terror tranquill urban util victim visual`,
  ],
  ['ys(?=e|ing)', 'yz', 'anal catal paral'],
  [
    'll(?=ed|ing|er|or|ous)',
    'l',
    `cance channe counse dia equa fue jewe labe leve marve mode peda quarre signa shove trave tunne`,
  ],
  ['l(?=s?\\b|ment)', 'll', 'appa disti enro fulfi insta'],
  ['l(?=ful)', 'll', 'ski wi'],
  ['ence', 'ense', 'def lic off pret'],
  ['ogue', 'og', 'anal catal dial monol prol travel'],
  ['t\\b', 'ed', 'burn dream lean learn spoil'],
  ['t\\b', 'led', 'spel spil'],
  ['mme(?=s?\\b)', 'm', 'progra'],
  ['ae', 'e', 'encyclop leuk orthop'],
]

const others: Readonly<Record<string, string>> = {
  ...{ ageing: 'aging', aluminium: 'aluminum', anaem: 'anem', anaesth: 'anesth', cosy: 'cozy' },
  ...{ doughnut: 'donut', foetus: 'fetus', grey: 'gray', jewellery: 'jewelry' },
  ...{ judgement: 'judgment', manoeuvre: 'maneuver', mould: 'mold', moustache: 'mustache' },
  ...{ paediatr: 'pediatr', plough: 'plow', pyjama: 'pajama', sceptic: 'skeptic' },
  ...{ woollen: 'woolen', yoghurt: 'yogurt' },
}

const rules: readonly (readonly [RegExp, string])[] = [
  ...Object.entries(others).map(
    ([british, american]) => [new RegExp(british, 'g'), american] as const,
  ),
  ...spellings.map(([british, american, beginnings]) => {
    const before = beginnings.split(/\s+/).join('|')
    return [new RegExp(`(?<=${before})${british}`, 'g'), american] as const
  }),
]

/** English words in small letters, as Americans spell them. */
export const toAmerican = (words: string) =>
  rules.reduce((result, [british, american]) => result.replace(british, american), words)
