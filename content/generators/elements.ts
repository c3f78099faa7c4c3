import { GameType } from '../../shared/records/codes'
import { readTable } from '../files/tables'
import { newQuestion, type Question } from '../questions/question'
import { mixed } from './mixed'

interface Element {
  number: number
  symbol: string
  name: string
  period: number
  /** Missing for the two rows below the table. */
  group?: number
}

/** The atomic numbers of the noble gases, which are the last elements of the periods. */
const ends = [0, 2, 10, 18, 36, 54, 86, 118]

const elements: Element[] = readTable('elements.csv')
  .slice(1)
  .map(([number = '', symbol = '', name = '']) => {
    return { number: Number(number), symbol, name, ...placeOf(Number(number)) }
  })

function placeOf(number: number) {
  const period = ends.findIndex(end => number <= end)
  const column = number - ends[period - 1]!
  const length = ends[period]! - ends[period - 1]!
  if (column <= 2 && number !== 2) return { period, group: column }
  const fromEnd = 18 - (ends[period]! - number)
  if (length === 32 && column <= 17) return { period }
  return { period, group: fromEnd }
}

/** Parses a range of atomic numbers, such as "1-30". */
function range(numbers: string) {
  const [from = 1, to = 118] = numbers.split('-').map(Number)
  return elements.filter(({ number }) => number >= from && number <= to)
}

/** Common elements, which are asked before others. */
const common = 'H He C N O Na Mg Al Si S Cl K Ca Fe Ni Cu Zn Ag Sn I Pt Au Hg Pb W Ba Xe Rn'.split(
  ' ',
)
const commonFirst = (list: readonly Element[]) => [
  ...list.filter(({ symbol }) => common.includes(symbol)),
  ...list.filter(({ symbol }) => !common.includes(symbol)),
]

/** Other accepted spellings. */
const otherSpellings: Record<string, string[]> = { Al: ['Aluminum'], S: ['Sulphur'] }

const bySeed = (list: readonly Element[], seed: string) => mixed(list, seed, ({ name }) => name)

/** Without matching, where most symbols would be recognised by the letters of their names. */
const games = [GameType.choice, GameType.statement]

/**
 * The name and the symbol of an element. The symbol is asked, unless its name gives it away: if another
 * name begins with the same two letters, as with titanium and tin, the name is asked instead.
 */
function sidesOf({ name, symbol }: Element) {
  const isBeginning = symbol.length > 1 && name.startsWith(symbol)
  const rivals = elements.filter(
    other => isBeginning && other.name !== name && other.name.startsWith(symbol),
  )
  const likely = likelySymbols(name).filter(other => other !== symbol)
  // One of few choices is guessed more often anyway, so that its beginning helps less.
  const wrong = isBeginning ? likely.slice(0, 2) : likely
  if (!rivals.length) return { front: name, answer: symbol, wrong, rivals }
  const alike = elements.filter(other => other.name[0] === name[0])
  const names = [...rivals, ...bySeed(alike, symbol)].map(other => other.name)
  return { front: symbol, answer: name, wrong: names, rivals }
}

/** What somebody would write who only knows the name. */
function likelySymbols(name: string) {
  const [first = '', second = '', ...others] = name
  const isVowel = (letter: string) => 'aeiou'.includes(letter)
  const later = [...others.filter(letter => !isVowel(letter)), ...others.filter(isVowel)]
  const pairs = later.filter(letter => letter !== first.toLowerCase()).map(letter => first + letter)
  const short = elements.map(({ symbol }) => symbol).filter(symbol => symbol.length === 1)
  return [first + second, first, ...pairs, ...mixed(short, name).slice(0, 2)]
}

export const symbolCards = (numbers: string): Question[] =>
  commonFirst(range(numbers)).map(element => {
    const { answer, front, wrong } = sidesOf(element)
    return newQuestion(element.symbol, {
      text: front,
      answers: [answer],
      wrong,
      isPair: true,
      games,
    })
  })

export const symbols = (numbers: string): Question[] =>
  commonFirst(range(numbers)).map(element => {
    const { symbol, name } = element
    const { answer, rivals, wrong } = sidesOf(element)
    const latin = latinNames[symbol]
    const [rival] = rivals
    return newQuestion(symbol, {
      text: rival
        ? `Which element has the symbol ${symbol}?`
        : `What is the chemical symbol of ${name.toLowerCase()}?`,
      answers: [answer],
      wrong,
      isPair: true,
      games,
      explanation: rival
        ? `The symbol of ${rival.name.toLowerCase()} is ${rival.symbol}.`
        : latin && `The symbol comes from ${latin}.`,
    })
  })

const latinNames: Record<string, string> = {
  Na: 'the Latin natrium',
  K: 'the Latin kalium',
  Fe: 'the Latin ferrum',
  Cu: 'the Latin cuprum',
  Ag: 'the Latin argentum',
  Sn: 'the Latin stannum',
  Sb: 'the Latin stibium',
  W: 'the German Wolfram',
  Au: 'the Latin aurum',
  Hg: 'the Latin hydrargyrum, "liquid silver"',
  Pb: 'the Latin plumbum',
}

export function periods(numbers: string): Question[] {
  const rows = ends.slice(1).map((_, index) => `Period ${index + 1}`)
  return range(numbers).map(({ symbol, name, number, period }) =>
    newQuestion(symbol, {
      text: `In which period (row) of the periodic table is ${name.toLowerCase()}, element ${number}?`,
      answers: [`Period ${period}`],
      wrong: mixed(rows, symbol),
      explanation: `Period ${period} runs from element ${ends[period - 1]! + 1} to element ${ends[period]}.`,
    }),
  )
}

const families: Record<number, string> = {
  1: 'Alkali metals',
  2: 'Alkaline earth metals',
  17: 'Halogens',
  18: 'Noble gases',
}

/**
 * Questions about four families of elements. Hydrogen and the heaviest elements are left out, since it
 * is disputed where they belong.
 */
export function groups(): Question[] {
  const names = Object.values(families)
  const members = elements.filter(
    ({ number, group = 0 }) => number > 1 && number < 115 && group in families,
  )
  return commonFirst(members).map(({ symbol, name, group = 0 }) => {
    const family = families[group]!
    return newQuestion(symbol, {
      text: `To which family of elements does ${name.toLowerCase()} belong?`,
      answers: [family],
      wrong: names,
      explanation: `It stands in group ${group} of the periodic table.`,
    })
  })
}

export function protons(numbers: string): Question[] {
  return range(numbers).map(({ number, name, symbol }) => {
    const near = [1, -1, 2, -2, 3, -3].flatMap(by => elements[number + by - 1] ?? [])
    return newQuestion(symbol, {
      text: `Which element has ${number} proton${number === 1 ? '' : 's'} in its nucleus?`,
      answers: [name],
      wrong: near.map(other => other.name),
      variants: otherSpellings[symbol],
      isPair: true,
      explanation: `The number of protons is the atomic number; ${name.toLowerCase()} is element ${number}.`,
    })
  })
}
