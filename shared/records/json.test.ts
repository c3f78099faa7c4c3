/*
 * These tests pin down the stored form of records: the order and names of fields, which values are
 * left out, and how damaged input is read. They write with `toJson`, read with `fromJson`, and use
 * real record types whose fields show the special cases.
 */
import { describe, expect, it } from 'vitest'
import { Card, CardDaily, CardProgress, CardUserStatistic, UserSetting } from '.'
import { fromJson, toJson } from './json'

/**
 * Compared as a string, because object matchers ignore the order of properties.
 */
const jsonOf = (...[type, record]: Parameters<typeof toJson>) =>
  JSON.stringify(toJson(type, record))

describe('JSON form', () => {
  it('goes by type, then by name, and leaves out plain zeros alone', () => {
    const day = CardDaily.create({
      appId: '16',
      cardNums: 4,
      date: 1700000000000,
      id: 'a',
      lastUpdate: 0,
      monthQueryValue: '',
    })
    expect(jsonOf(CardDaily, day)).toBe(
      '{"cardNums":4,"appId":"16","id":"a","monthQuerryValue":"","userId":"","date":"1700000000000"}',
    )
    // Both fields are 0, but only the nullable `hasChild` is written, as 0 differs from missing
    // there.
    const card = Card.create({ id: '-1', hasChild: 0, shuffleAnswers: 0, childIds: ['12', '34'] })
    expect(toJson(Card, card)).toMatchObject({ id: '-1', hasChild: 0, childIds: ['12', '34'] })
    expect(toJson(Card, card)).not.toHaveProperty('shuffleAnser')
  })

  it('carries a constant status whatever the record holds, and no id of settings', () => {
    expect(toJson(CardProgress, CardProgress.create({ status: -1 })).status).toBe(1)
    expect(toJson(UserSetting, UserSetting.create())).not.toHaveProperty('id')
  })

  it('carries the answer maps as text, and reads both forms of their ids', () => {
    // The first id is 2^53 + 1, which a JavaScript number would round to 9007199254740992.
    const record = CardUserStatistic.create({
      correctIds: new Map([['3', ['9007199254740993', '34']]]),
    })
    const json = toJson(CardUserStatistic, record)
    expect(json).toMatchObject({
      correctIdsValues: '[{"3":"[9007199254740993,34]"}]',
      incorrectIdsValues: '',
    })
    expect(fromJson(CardUserStatistic, json).correctIds).toEqual(record.correctIds)
    // Here the id is in quotes, and the second text is cut off, so it yields an empty map.
    const texts = { correctIdsValues: '[{"3":"[\\"5\\"]"}]', incorrectIdsValues: '[{' }
    expect(fromJson(CardUserStatistic, texts)).toMatchObject({
      correctIds: new Map([['3', ['5']]]),
      incorrectIds: new Map(),
    })
  })

  // Numbers in strings count for ids but not for ints: '4' gives 0. An int of 1e12 is clamped to
  // 2^31 - 1.
  it.each([
    [
      'nothing',
      {},
      { status: 0, orderIndex: undefined, typeOfWord: undefined, parentId: undefined },
    ],
    [
      'other types',
      { status: '1', orderIndex: '4', frontText: 7 },
      { status: 0, orderIndex: 0, frontText: '' },
    ],
    ['numbers for texts', { id: 12, childIds: [5, '7'] }, { id: '12', childIds: ['5', '7'] }],
    [
      'no numbers',
      { id: '', lastUpdate: 'soon', status: 2 },
      { id: undefined, lastUpdate: undefined, status: 2 },
    ],
    [
      'too much',
      { status: 1e12, unknown: 1, multiChoices: 'a' },
      { status: 2147483647, multiChoices: [] },
    ],
  ])('reads %s without failing', (_name, json, expected) => {
    expect(fromJson(Card, json)).toMatchObject(expected)
  })
})
