import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { appFolder } from '../shared/editions/chosen'
import { levelForExperience } from '../shared/people/experience'
import { Card, Discussion, Profile, SystemLog, Topic, TopicProgress } from '../shared/records'
import type { Id } from '../shared/records/fields'
import { passwordValue } from '../shared/wire/password'
import { Content } from './data/content'
import { startServer } from './http/server'
import { appId, Device } from './testing/device'

// `npm run demo`: a service of its own with some learners, so that the screens of people are alive.

const password = 'demo'
/** The first is who tries the app; the others are in touch with them. */
const learners = [
  { account: 'demo-ann', name: 'Ann Smith', points: 640, friends: [1, 2, 3, 4] },
  { account: 'demo-bob', name: 'Bob Brown', points: 1480, friends: [0, 2] },
  { account: 'demo-mai', name: 'Trần Mai Anh', points: 2350, friends: [0] },
  { account: 'demo-leo', name: 'Léo Martin', points: 90, friends: [0, 1] },
  { account: 'demo-eve', name: 'Eve Moss', points: 310, friends: [] },
  { account: 'demo-tuan', name: 'Nguyễn Tuấn Kiệt', points: 820, friends: [0] },
  { account: 'demo-rosa', name: 'Rosa Linden', points: 40, friends: [] },
  { account: 'demo-noah', name: 'Noah Wald', points: 5200, friends: [1] },
]

/** Each demo has data of its own, also beside that of another edition, and leaves nothing behind. */
const folder = mkdtempSync(join(tmpdir(), 'study-demo-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
const file = join(folder, 'study.sqlite')

const server = await startServer({ port: 0, database: file })
const content = new Content(join(import.meta.dirname, '..', appFolder))
const topics = content.select(Topic, "totalCardNum > 0 AND name <> '' LIMIT 12")
const cards = content.select(Card, 'parentId = ? LIMIT 1', topics[0]?.id)
content.close()

const devices: Device[] = []
for (const { account, name, points } of learners) devices.push(await signUp(account, name, points))
for (const [index, { friends }] of learners.entries()) {
  const { userId } = devices[index]!
  for (const friend of friends) {
    const friendId = devices[friend]!.userId
    await devices[index]!.call('addFriends', { userId, friendId })
  }
}
await talk()
await server.close()

process.env.DATA_FILE = file
await import('./main')
console.log(
  `Sign in as ${learners[0]!.account} with the password ${password}, and elsewhere as another:`,
)
console.log(
  learners
    .slice(1)
    .map(({ account }) => account)
    .join(', '),
)

async function signUp(account: string, name: string, experience: number) {
  const device = new Device(server.address)
  const user = { account, name, email: `${account}@example.org` }
  await device.signUp(account, { ...user, password: passwordValue(account, password) })
  const { userId } = device
  const now = Date.now()
  const level = levelForExperience(experience)
  const profile = { id: `${userId}_${appId}`, userId, topicId: appId, userName: name }
  const progress = topics.slice(0, (experience % 7) + 2).map(({ id, name }, index) =>
    TopicProgress.create({
      id: `${id}_${userId}`,
      userId,
      appId,
      topicId: id,
      categoryName: name,
      progress: (experience + index * 37) % 101,
      lastUpdate: now,
    }),
  )
  const activities = progress.slice(0, 3).map(({ categoryName }, index) =>
    SystemLog.create({
      userId,
      appId,
      message: `Practised "${categoryName}"`,
      time: now - (index * 7 + (experience % 5)) * 3_600_000,
    }),
  )
  await device.call('updateProfiles', {
    userId,
    records: [Profile.create({ ...profile, experience, level, lastUpdate: now })],
  })
  await device.call('updateObjects', { records: [...progress, ...activities] })
  return device
}

/** Words of some learners, each a few minutes after the one before. */
async function talk() {
  const write = async (learner: number, parentId: Id, type: number, content: string) => {
    const { userId } = devices[learner]!
    const { name: userName } = learners[learner]!
    const createdTime = Date.now()
    const entry = { parentId, type, content, userId, userName, appId, createdTime }
    const id = await devices[learner]!.call('insert', { discussion: Discussion.create(entry) })
    return id!
  }
  const like = (learner: number, id: Id) => {
    const { userId } = devices[learner]!
    return devices[learner]!.call('like', { discussion: Discussion.create({ id, userId }) })
  }

  const question = await write(3, appId, 1, 'How many questions do you practise a day?')
  await write(1, question, 0, 'Ten in the morning, ten in the evening.')
  await write(2, question, 0, 'Whatever is due, before breakfast :)')
  for (const learner of [0, 1, 2]) await like(learner, question)
  await write(0, appId, 1, `I like "${topics[1]?.name}" best.`)
  const [card] = cards
  if (card?.id) {
    const doubt = await write(4, card.id, 2, 'Why is this so? I always mix it up.')
    await write(1, doubt, 0, 'Say it aloud three times, that helped me.')
  }
  const post = await write(2, appId, 3, 'Level 10 today! Who joins me for a challenge?')
  await write(0, post, 0, 'Me, tonight.')
  await like(0, post)

  const [ann, bob] = [devices[0]!, devices[1]!]
  const chat = await ann.call('getConversation', {
    userId: ann.userId,
    userName: learners[0]!.name,
    otherId: bob.userId,
    otherName: learners[1]!.name,
  })
  if (!chat?.id) return
  await write(1, chat.id, 0, 'Hi Ann! Did you see the new topics?')
  await write(0, chat.id, 0, `Not yet, I am still at "${topics[0]?.name}" :D`)
  await write(1, chat.id, 0, 'Then let us do them together tomorrow.')
}
