/** The emoticons and their codes, in the order in which they are offered. */
const table: readonly (readonly [picture: string, ...codes: string[]])[] = [
  ['smile', ':)', ':-)', '=)'],
  ['smile-big', ':D', ':-D'],
  ['sad', ':(', '=(', ':-('],
  ['crying', ":'("],
  ['tongue', ':p', ':P', ':-p', ':-P'],
  ['shock', ':o', '8-0', '=8-0'],
  ['angry', ':@'],
  ['confused', ':s', ':S'],
  ['wink', ';)', ';-)'],
  ['sick', '+o('],
  ['embarrassed', ':$'],
  ['disappointed', ':|'],
  ['shut-mouth', ':-#'],
  ['sleepy', '|-)'],
  ['eyeroll', '8-)'],
  ['thinking', ':\\', ':-\\', '*-)'],
  ['lying', ':--)', '(lying)'],
  ['glasses-nerdy', '8-|'],
  ['teeth', '8o|'],
  ['angel', '(A)'],
  ['bye', '(bye)'],
  ['clap', '(clap)'],
  ['hug-left', '({)'],
  ['hug-right', '(})'],
  ['party', '<:o)'],
  ['highfive', '(h5)', '(hi5)'],
  ['kiss', ':-*', ':*'],
  ['love', '(L)', '<3'],
  ['love-over', '(U)'],
  ['tv', '(tv)', '(TV)'],
  ['mail', '(mail)'],
  ['brb', '(brb)'],
  ['pizza', '(P)', '(pi)'],
  ['rain', '(st)', '(rain)'],
  ['coffee', '(C)'],
  ['computer', '(comp)'],
  ['drink', '(D)'],
  ['beer', '(B)'],
  ['cat', '(@)'],
  ['dog', '(&)'],
  ['sun', '(#)'],
  ['star', '(*)'],
  ['good', '(Y)'],
  ['bad', '(N)'],
  ['clock', '(O)'],
  ['present', '(G)'],
  ['mobile', '(mp)'],
  ['musical-note', '(8)'],
  ['boy', '(Z)'],
  ['girl', '(X)'],
  ['cake', '(^)'],
  ['car', '(au)', '(car)'],
  ['bat', '(bat)'],
  ['pumpkin', '(pumpkin)'],
  ['witch', '(witch)'],
  ['witching', '(flywitch)', '(witching)'],
  ['candycane', '(cc)'],
  ['candy', '(cc2)'],
  ['christmascandle', '(candle)'],
  ['gingerbreadhouse', '(gbhouse)'],
  ['reindeer', '(reindeer)'],
  ['santa', '(santa)'],
  ['santaclaus', '(santaclaus)'],
  ['santasmile', '(santasmile)'],
  ['snowman', '(snowman)'],
  ['snowmanhead', '(snowmansmile)'],
  ['stocking', '(stocking)'],
  ['tree', '(tree)'],
]

export interface Emoticon {
  readonly code: string
  /** The path for `pictureAddress`. */
  readonly picture: string
}

export const emoticons: readonly Emoticon[] = table.flatMap(([name, ...codes]) =>
  codes.map(code => ({ code, picture: `images/emoticons/${name}.png` })),
)

/** Each picture with its first code. */
export const offeredEmoticons = emoticons.filter(
  ({ picture }, position) => picture !== emoticons[position - 1]?.picture,
)

/** Longest first, so that ":-)" isn't read as ":" and "-)". */
const longestFirst = emoticons.toSorted((a, b) => b.code.length - a.code.length)

/** Splits a text into emoticons and plain text. */
export function withEmoticons(text: string): readonly (string | Emoticon)[] {
  return longestFirst.reduce<readonly (string | Emoticon)[]>(
    (parts, emoticon) =>
      parts.flatMap(part => {
        if (typeof part !== 'string' || !part.includes(emoticon.code)) return part
        return part.split(emoticon.code).flatMap((text, index) => (index ? [emoticon, text] : text))
      }),
    [text],
  )
}
