/*
 * Sends records, method calls and replies through the writer and back through the reader, and
 * expects the same values. The samples are derived from the field descriptions, so a new record or
 * method is covered without a new case. Literal messages pin the format itself, because a mistake
 * shared by writer and reader would cancel out in a round trip. Damaged messages must fail with a
 * particular `problem`, which `problemOf` extracts.
 */
import { expect, test } from 'vitest'
import { Card, CardProgress, Topic } from '../records'
import { allRecords } from '../records/all'
import type { Field } from '../records/fields'
import { deviceOnly, type RecordType } from '../records/record'
import { maxLength } from './limits'
import { isConstant, type Method, type MethodName, methods } from './methods'
import {
  readReply,
  readRequest,
  type WireFailure,
  writeException,
  writeRefusal,
  writeReply,
  writeRequest,
} from './wire'

const travelling = allRecords.filter(type => type.signature !== deviceOnly)
/**
 * Keyed by the last part of the type name, which is how `field.record` refers to a record.
 */
const named = new Map(travelling.map(type => [type.name.split('.').at(-1), type]))

/** A value that differs from the field's default. */
function sample(field: Field, depth = 0): unknown {
  switch (field.kind) {
    case 'list':
      return [sample(field.element!, depth + 1), sample(field.element!, depth + 1)]
    case 'map':
      return new Map([[sample(field.key!, depth + 1), sample(field.element!, depth + 1)]])
    case 'record':
      return filled(named.get(field.record)!, depth + 1)
    case 'any':
      // No declared type helps the reader here: the bigint must come back as a bigint and -7 as a
      // number. The text contains the separator of requests.
      return [12n, -7, 'a | b', true, new Map([['key', [undefined]]])]
    case 'text':
      return `Städte 😀 ${depth}`
    case 'boolean':
      return !field.initial()
    case 'double':
      return 0.25
    case 'int':
    case 'Integer':
      return -2_147_483_648
    default:
      // Ids are texts because the largest 64-bit number doesn't fit a JavaScript number exactly.
      // The other value needs more than 32 bits.
      return field.isId ? '9223372036854775807' : 1_572_000_000_123
  }
}

/**
 * Records can contain records, so below depth 2 the fields keep their initial values, which ends
 * the recursion. A record directly inside a record adds one level, one inside a list adds two.
 */
function filled(type: RecordType, depth = 0) {
  const values = type.fields.map(([name, field]) => [
    name,
    depth > 2 ? field.initial() : sample(field, depth),
  ])
  return type.create(Object.fromEntries(values))
}

test.each(travelling.map(type => [type.name, type] as const))('%s travels both ways', (_, type) => {
  // The second record covers the initial values of all fields.
  const records = [filled(type), type.create()]
  expect(readRequest(writeRequest('/', 'updateObjects', { records })).args).toEqual({ records })
  const answer = new Map([[1, records]]) as never
  expect(readReply('onloadNewUserDatas', writeReply('onloadNewUserDatas', answer))).toEqual({
    result: answer,
  })
})

test('the service recognises every method, also those that share a name', () => {
  for (const name of Object.keys(methods) as MethodName[]) {
    const { parameters, result } = methods[name] as Method
    // The writer fills in constants itself and the reader leaves them out of `args`, so they can't
    // be part of the comparison.
    const chosen = Object.entries(parameters).filter(([, field]) => !isConstant(field))
    // Starting at depth 2 gives records only their initial values, since their contents are
    // covered by the test above.
    const args = Object.fromEntries(chosen.map(([key, field]) => [key, sample(field, 2)]))
    expect(readRequest(writeRequest('/', name, args as never))).toEqual({ name, args })
    const answer = result && sample(result, 2)
    expect(readReply(name, writeReply(name, answer as never))).toEqual({ result: answer })
  }
})

const start = '3AE2F33E0901FDBC13CD88E85AAA05F2|com.tavrin.client.DataService'
const text = 'java.lang.String/2004016611'
const long = 'java.lang.Long/4227064769'
const list = 'java.util.ArrayList/4159755760'

test('requests are written to the letter', () => {
  const base = 'https://study.example/'
  // Six texts follow the header, and the values refer to them by position from 1: 1 to 4 are the
  // base, the two texts of `start` and the method, 2 is the number of parameters, 5 and 5 their
  // types, and 6 and 6 both `me`, which is stored once.
  expect(writeRequest(base, 'addFriends', { userId: 'me', friendId: 'me' })).toBe(
    `7|0|6|${base}|${start}|addFriends|${text}|me|1|2|3|4|2|5|5|6|6|`,
  )
  // Undefined becomes 0. `parentId` is a boxed long, so its type 6 precedes the digits. The final
  // -100 and -1 are constants that the caller doesn't pass.
  expect(
    writeRequest(base, 'getTopics', { ownerId: undefined, parentId: '-1', since: undefined }),
  ).toBe(
    `7|0|7|${base}|${start}|getTopics|${text}|${long}|I|1|2|3|4|5|5|6|6|7|7|0|6|P__________|0|-100|-1|`,
  )
  // A plain long has no type before it, and zero is written as `A`, unlike a missing value.
  expect(writeRequest(base, 'getCourses', { since: 0 })).toContain('|1|2|3|4|2|5|6|A|-1|')
  // The name on the wire differs from the key in `methods`. The list has type 6 and 3 elements,
  // each with type 7 before its text; the second `a` reuses text 8.
  expect(writeRequest(base, 'getTopicProgressByIds', { ids: ['a', 'b', 'a'] })).toBe(
    `7|0|9|${base}|${start}|getTopicrogress|java.util.List|${list}|${text}|a|b|1|2|3|4|1|5|6|3|7|8|7|9|7|8|`,
  )
  const card = Card.create({ id: '1' })
  const twice = writeRequest(base, 'updateObjects', {
    records: [card, card, Card.create({ id: '1' })],
  })
  // The list is object 1 and the card object 2, so the repeated card becomes -2. The last card is
  // equal but another object, so it is written out.
  expect(twice.split('|').filter(token => token === '-2')).toHaveLength(1)
})

test('a record inside its own list comes back as itself', () => {
  const topic = Topic.create({ id: '5' })
  topic.cards = [Card.create({ id: '1' })]
  const around: unknown[] = [topic]
  around.push(around)
  const { args } = readRequest(writeRequest('/', 'updateObjects', { records: around as object[] }))
  const { records: back } = args as { records: unknown[] }
  // This only works if a list is registered before its elements are read, since the reference to
  // it occurs inside.
  expect(back[1]).toBe(back)
  expect(back[0]).toEqual(topic)
})

test('64-bit numbers keep every digit', () => {
  // Base 64 digits of six bits, highest first and without leading zeros: 64 is `BA`, 1 * 64 + 0.
  // Negative numbers are the 64 bits of the two's complement, so -1 takes eleven digits, of which
  // the first holds only four bits: `P` is 15. 9007199254740993 is 2^53 + 1, which a JavaScript
  // number would round.
  const tokens = {
    '0': 'A',
    '1': 'B',
    '64': 'BA',
    '86400000': 'FJlwA',
    '-1': 'P__________',
    '4782475343560704': 'Q_aLQAAAA',
    '9007199254740993': 'gAAAAAAAB',
    '9223372036854775807': 'H__________',
    '-9223372036854775808': 'IAAAAAAAAAA',
  }
  for (const [id, token] of Object.entries(tokens)) {
    const request = writeRequest('/', 'getConversationById', { id })
    // The request ends with a separator, so the last part is empty and the value comes before it.
    expect(request.split('|').at(-2)).toBe(token)
    expect(readRequest(request).args).toEqual({ id })
  }
})

test('any text survives the way, whatever the browser damages', () => {
  const all = 'a|b\\c\0d "e" \'f\' é अ ० \ud800 😀 \u2028\n'
  // A part of the expected request for each browser family. For example, Chrome 11 keeps é
  // (U+00E9) but needs अ (U+0905) escaped, while WebKit keeps अ and escapes the lone surrogate.
  const escapes = { Android: '\\u00e9', 'Chrome/11': 'é \\u0905', WebKit: 'अ ० \\ud800', '': 'é अ' }
  for (const [agent, escaped] of Object.entries(escapes)) {
    const request = writeRequest('/', 'getCardDaily', { id: all }, agent)
    expect(request).toContain(escaped)
    expect(request).toContain('a\\!b\\\\c\\0d')
    expect(readRequest(request).args).toEqual({ id: all })
  }
  expect(readReply('like', writeReply('like', [all]))).toEqual({ result: [all] })
})

/**
 * Values are listed in reverse, as the reader takes them from the end. The comma is left out when
 * there are none.
 */
const reply = (values: string, strings: string[]) =>
  `//OK[${values}${values && ','}${JSON.stringify(strings)},0,7]`

test('replies of other services of the protocol are understood', () => {
  const texts = '[Ljava.lang.String;/2600011424'
  const words = '[Lcom.tavrin.shared.model.Word;/3365584121'
  // Read from the end, `-2,3,2,2,1` is a list (1) of 2 elements: a text (2) with content 3, then a
  // reference to the second object, that same text. The two sorted maps have an additional 0
  // between type and count.
  const understood: [MethodName, string, unknown][] = [
    // JavaScript syntax: both types of quotes, escapes, joined texts and joined arrays.
    [
      'like',
      `//OK[3,2,3,2,2,1].concat([['${list}',"${text}",'\\x41\\u0042'+'\\'C'],0],[7])`,
      ["AB'C", "AB'C"],
    ],
    // Boxed values count as objects, so later ones can refer to them.
    ['like', reply('-2,3,2,2,1', [list, text, 'a']), ['a', 'a']],
    ['like', reply('3,1,2,1', ['java.util.Arrays$ArrayList/2507071751', texts, 'a']), ['a']],
    ['like', reply('3,2,1', ['java.util.Collections$SingletonList/1586180994', text, 'a']), ['a']],
    ['like', reply('1', ['java.util.Collections$EmptyList/4157118744']), []],
    ['getCards', reply('0,1', [words]), []],
    ['getCards', reply('0', []), []],
    ['insert', reply('"B",1', [long]), '1'],
    ...['java.util.LinkedHashMap/3008245022', 'java.util.TreeMap/1493889780'].map(
      (sorted): [MethodName, string, unknown] => [
        'mapVideoForTopic',
        reply('0,"B",2,1,0,1', [sorted, long]),
        new Map([['1', undefined]]),
      ],
    ),
  ]
  for (const [name, given, result] of understood) expect(readReply(name, given)).toEqual({ result })
})

const problemOf = (read: () => unknown) => {
  try {
    read()
  } catch (error) {
    // Any other error is returned itself, so a stack overflow, for instance, shows up in the
    // comparison instead of passing for a failure of the format.
    return (error as WireFailure).problem ?? error
  }
  return 'none'
}

test('broken replies fail with a reason', () => {
  const whole = writeReply('getCards', [Card.create({ id: '1' })])
  // Valid replies nest only the array of texts, so the parser must give up at the third bracket
  // instead of recursing 100,000 times.
  const deep = `${'[1,'.repeat(100_000)}${']'.repeat(100_000)}`
  // `foreign` is text that can't be parsed as a reply, `version` an unknown format or type,
  // `damaged` values that don't add up, and `mismatch` a readable value that the method doesn't
  // return. The reply of spaces exceeds `maxLength` with its prefix; parsing it would give
  // `foreign` instead.
  const replies: [string, string][] = [
    ['<html>Sign in to this network</html>', 'foreign'],
    ['', 'foreign'],
    [whole.slice(0, -20), 'foreign'],
    [`//OK${deep}`, 'foreign'],
    [`//OK${'[].concat('.repeat(100_000)}`, 'foreign'],
    ['//OK{"a":1}', 'foreign'],
    ["//OK['a'].concat(alert(1))", 'foreign'],
    ['//OK[[],0,6]', 'version'],
    ['//OK[[],4,7]', 'version'],
    ['//OK[]', 'version'],
    [reply('1', ['com.example.Unknown/1']), 'version'],
    [reply('1', [Card.name]), 'version'],
    [reply('0,1', [`[L${Card.name};/1`]), 'version'],
    [reply('0,1', ['java.util.ArrayList/1']), 'version'],
    [reply('', []), 'damaged'],
    [reply('9', []), 'damaged'],
    [reply('-1', []), 'damaged'],
    [reply('2000000000,1', [list]), 'damaged'],
    [reply('-5,1', [list]), 'damaged'],
    [reply('"B",1', [long]), 'mismatch'],
    [writeReply('getCardsProgress', [CardProgress.create()]), 'mismatch'],
    [`//OK${' '.repeat(maxLength)}`, 'damaged'],
    [writeRefusal('Another version'), 'version'],
  ]
  const found = replies.map(([given]) => problemOf(() => readReply('getCards', given)))
  expect(found).toEqual(replies.map(([, problem]) => problem))
})

test('an exception of the service arrives with its code', () => {
  // The exception is returned as a result of reading, while failures of the format are thrown.
  expect(readReply('getCards', writeException(403, 'Not yours'))).toMatchObject({
    exception: { code: 403, message: 'Not yours' },
  })
})

test('broken requests fail with a reason', () => {
  const whole = writeRequest('/', 'getTopicByIds', { ids: ['1', '2'] })
  // The replacements rely on the exact values `...|6|2|7|B|7|C|`: `|3|7|` claims a third id that
  // isn't there, and `|B|` is the id 1. The last case nests 50,000 lists and must fail as
  // `damaged`, not by exhausting the stack.
  const requests: [string, string][] = [
    ['', 'foreign'],
    ['{}', 'foreign'],
    [whole.slice(0, -1), 'foreign'],
    [whole.replace('7|0|', '7|0|99'), 'foreign'],
    [whole.replace('7|0|', '6|0|'), 'version'],
    [whole.replace('3AE2', '3AE3'), 'version'],
    [whole.replace('getTopicByIds', 'dropTopics'), 'version'],
    [whole.replace('java.util.List', 'java.util.Map'), 'version'],
    [whole.replace('|2|7|', '|3|7|'), 'damaged'],
    [`${whole}1|`, 'damaged'],
    [whole.replace('|B|', '|?|'), 'damaged'],
    [
      writeRequest('/', 'updateObjects', { records: [[]] }).replace(
        '|6|0|',
        `${'|6|1'.repeat(50_000)}|6|0|`,
      ),
      'damaged',
    ],
  ]
  const found = requests.map(([given]) => problemOf(() => readRequest(given)))
  expect(found).toEqual(requests.map(([, problem]) => problem))
})

test('what has no form on the wire is told without its content', () => {
  const unwritable = [
    { password: 'secret' },
    [Symbol('secret')],
    Card.create({ status: Number.NaN }),
  ]
  for (const value of unwritable) {
    expect(() => writeRequest('/', 'updateObjects', { records: [value] })).toThrow(
      /signature|cannot travel/,
    )
  }
  // An id must be a whole number to be written as a long.
  expect(problemOf(() => writeRequest('/', 'getCard', { id: 'secret' }))).toBe('unwritable')
})

test('a request that names one long type again and again is refused without joining them', () => {
  const policy = '3AE2F33E0901FDBC13CD88E85AAA05F2'
  const texts = ['/', policy, 'com.tavrin.client.DataService', 'getCard', 'x'.repeat(2_000_000)]
  // A thousand parameters all name text 5, so joining their types would take 2 billion characters,
  // more than V8 allows in a string. That error would have no `problem`.
  const values = [1, 2, 3, 4, 1000, ...new Array(1000).fill(5)]
  const request = ['7', '0', texts.length, ...texts, ...values, ''].join('|')
  const isUnknown = expect.objectContaining({ problem: 'version' })
  expect(() => readRequest(request)).toThrow(isUnknown)
})
