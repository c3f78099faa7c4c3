/*
 * Tries the stores against SQLite in memory, with new databases in each test, so that no test sees
 * another's rows. Records go in through `save` or a joint `write` and are read back to compare
 * their content or their number.
 */
import { describe, expect, it, vi } from 'vitest'
import { Card, CardProgress, MyCardData, Topic } from '../../shared/records'
import { openMemoryDatabases } from './memory'
import { among } from './store'

describe('Store', () => {
  it('keeps what people write as they wrote it', async () => {
    const cards = (await openMemoryDatabases()).learner.store(Card)
    const text = `'); DROP TABLE Card; -- "row_sep" \\ \n \u0000 ? ỳ 😀`
    // The id is 2^53 + 1, which a JavaScript number can't hold: passing through one, it would come
    // back as 9007199254740992.
    const card = Card.create({ id: '9007199254740993', frontText: text, backTexts: [text, ''] })
    await cards.save([card])
    expect(await cards.load('frontText = ?', [text])).toEqual([card])
  })

  it('deletes what has status -1, replaces what it knows and adds the rest', async () => {
    const topics = (await openMemoryDatabases()).learner.store(Topic)
    await topics.save(['1', '2', '3'].map(id => Topic.create({ id, name: 'old' })))
    // Record 1 is deleted, 2 replaced and 4 added, while 3 stays as it was because the batch
    // doesn't name it.
    await topics.save([
      Topic.create({ id: '1', status: -1 }),
      Topic.create({ id: '2', name: 'new' }),
      Topic.create({ id: '4', name: 'new' }),
    ])
    const left = await topics.load('true ORDER BY id')
    expect(left.map(({ id, name }) => `${id} ${name}`)).toEqual(['2 new', '3 old', '4 new'])
  })

  it('never deletes records whose stored status is constant', async () => {
    const progress = (await openMemoryDatabases()).learner.store(CardProgress)
    await progress.save([CardProgress.create({ id: 'a', status: -1 })])
    expect(await progress.load()).toHaveLength(1)
  })

  it('leaves nothing of a batch behind when one row fails, over all stores, and says so', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { learner } = await openMemoryDatabases()
    const [boxes, progress] = [learner.store(MyCardData), learner.store(CardProgress)]
    // The progress record without an id makes the batch fail. It comes last, after good rows for
    // two stores, and these must not stay either.
    const saved = learner.write(
      boxes.saving([MyCardData.create({ id: 'box' })]),
      progress.saving([CardProgress.create({ id: 'good' }), CardProgress.create()]),
    )
    await expect(saved).rejects.toMatchObject({ name: 'StorageError', problem: 'statement' })
    expect(log).toHaveBeenLastCalledWith(expect.stringContaining('CardProgress: '))
    expect(await boxes.load()).toEqual([])
    expect(await progress.load()).toEqual([])
    // The failed batch must not leave a transaction open that would block the next save.
    await progress.save([CardProgress.create({ id: 'next' })])
    expect(await progress.load()).toHaveLength(1)
  })

  it('finds by lists of ids, removes by condition and knows the newest time', async () => {
    const cards = (await openMemoryDatabases()).learner.store(Card)
    expect(await cards.newest()).toBe(-1)
    // As text, '9' would sort above '11', so the newest times expected below also show that times
    // are compared as numbers.
    await cards.save(
      [9, 10, 11].map(time => Card.create({ id: `${time}`, parentId: '5', lastUpdate: time })),
    )
    expect(await cards.load(among('id'), [['9', '11', '12']])).toHaveLength(2)
    expect(await cards.newest('parentId = ?', ['5'])).toBe(11)
    await cards.remove(among('id'), [['11']])
    expect(await cards.newest()).toBe(10)
  })
})
