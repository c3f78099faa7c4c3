/**
 * The emoticons and their codes, in the order in which they are offered. (A) to (D) are none, since answers
 * are called so.
 */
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
  ['angel', '(angel)'],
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
  ['coffee', '(coffee)'],
  ['computer', '(comp)'],
  ['drink', '(drink)'],
  ['beer', '(beer)'],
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
  /** In English, for screen readers. */
  readonly name: string
  /** The path for `pictureAddress`. */
  readonly picture: string
}

export const emoticons: readonly Emoticon[] = table.flatMap(([name, ...codes]) =>
  codes.map(code => ({
    code,
    name: name.replaceAll('-', ' '),
    picture: `images/emoticons/${name}.png`,
  })),
)

/** Each picture with its first code. */
export const offeredEmoticons = emoticons.filter(
  ({ picture }, position) => picture !== emoticons[position - 1]?.picture,
)

const byCode = new Map(emoticons.map(emoticon => [emoticon.code, emoticon]))

/** Longest first, so that ":-)" isn't read as ":" and "-)". */
const codes = [...byCode.keys()].sort((a, b) => b.length - a.length)

const anyOf = (codes: readonly string[]) =>
  `(?:${codes.map(code => code.replace(/\W/g, '\\$&')).join('|')})`

const anyCode = anyOf(codes)

/** These count right after a word, too: "Thanks:)". But "Answer:D", "EU:s" and "C:\" have none. */
const anyFace = anyOf(codes.filter(code => /^[:;](-|[^\w\\]+$)/.test(code)))

/** The others count only where they stand alone, so that formulas stay as they are: "x=(2+3)". */
const written = new RegExp(
  `((?:(?<=^|\\s)${anyCode}|(?<=[^\\s(:;])${anyFace})${anyCode}*)(?=[\\s.,!?…)]|$)`,
)

/** Splits a text into emoticons and plain text. */
export const withEmoticons = (text: string): readonly (string | Emoticon)[] =>
  text
    .split(written)
    .flatMap((part, index) =>
      index % 2
        ? (part.match(new RegExp(anyCode, 'g')) ?? []).flatMap(code => byCode.get(code) ?? code)
        : part,
    )
