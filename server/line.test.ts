/*
 * Checks the order and limits of `Line` through the labels that `enter` records once a place is
 * given.
 */
import { expect, test } from 'vitest'
import { Line } from './line'
import { Unavailable } from './refused'

test('so much is done at a time under each name, in the order in which it came', async () => {
  const line = new Line(3)
  const begun: string[] = []
  const enter = async (name: string, size: number, label: string) => {
    const leave = await line.enter(name, size)
    begun.push(label)
    return leave
  }
  const settle = () => new Promise(resolve => setImmediate(resolve))
  const first = await enter('ann', 2, 'a')
  const second = enter('ann', 2, 'b')
  // Size 1 would fit beside a, since 2 + 1 = 3, but b came first and needs 4.
  const third = enter('ann', 1, 'c')
  const full = new Line(1, 1)
  await full.enter('ann')
  void full.enter('ann')
  await expect(full.enter('ann')).rejects.toThrow(Unavailable)
  const large = enter('ann', 100, 'd')
  await enter('bob', 1, 'e')
  expect(begun).toEqual(['a', 'e'])
  first()
  first()
  await settle()
  expect(begun).toEqual(['a', 'e', 'b', 'c'])
  for (const leave of await Promise.all([second, third])) leave()
  // Larger than the room of 3, d begins only when b and c have left and nothing is used.
  await large
  expect(begun).toEqual(['a', 'e', 'b', 'c', 'd'])
})
