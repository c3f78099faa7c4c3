import { expect, it } from 'vitest'
import { languages } from '../../texts/languages'
import { languagesForDevice } from './languages'

it.each([
  ['zh-TW', ['zh-TW', 'zh-CN']],
  ['pt-AO', ['pt-PT', 'pt-BR']],
  ['nb-NO', ['no-NO']],
  ['nb', ['no-NO']],
  ['en-VN', ['vi-VN', 'en-US']],
  ['fr-CA', ['fr-FR']],
  ['he', ['iw']],
  ['xx', []],
  ['en-US@posix', []],
])('offers to a device in %s first %j', (tag, expected) => {
  const offered = languagesForDevice(tag)
  const first = offered.slice(0, expected.length)
  expect(first.map(({ languageCode }) => languageCode)).toEqual(expected)
  expect(offered.slice(expected.length)).toEqual(languages.filter(each => !first.includes(each)))
})
