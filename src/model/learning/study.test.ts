/*
 * Runs sample back texts through `isShortAnswer` with the configured edition's app id.
 */
import { expect, test } from 'vitest'
import { EditionConfig } from '../edition'
import { Card } from '../records'
import { isShortAnswer } from './study'

/**
 * A listening edition would judge the empty front text, failing the first row.
 */
const { appId } = EditionConfig

test.each([
  ['in two words', true],
  ['either/or', false],
  ['a b c d', false],
  ['  ', false],
])('"%s" is short enough to be spelled: %s', (backText, expected) => {
  expect(isShortAnswer(Card.create({ backText }), appId)).toBe(expected)
})
