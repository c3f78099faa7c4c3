import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { appId, Device } from '../server/testing/device'
import { newUuid } from '../src/model/basics/uuid'
import { CardUserStatistic } from '../src/model/records'
import { requestHeader } from '../src/model/wire/wire'
import type { Bench } from './bench'
import { startService } from './start-service'

const services = 5
const killsEach = 20
const learners = 4

/** Kills the service under load. Throws if it lost confirmed data or did something twice. */
export const kills: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kills-'))
  try {
    const files = Array.from({ length: services }, (_, index) => join(folder, `${index}.sqlite`))
    const answers = await Promise.all(files.map(killOften))
    const sum = answers.reduce((a, b) => a + b)
    console.log(`${services * killsEach} kills under load: all of ${sum} answers are there, once`)
    return []
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function killOften(file: string) {
  let service = await startService('ours', file)
  const students = await Promise.all(
    Array.from({ length: learners }, async (_, index) => {
      const device = new Device(service.address)
      await device.signUp(`learner-${index}`)
      return new Student(device)
    }),
  )
  for (let kill = 0; kill < killsEach; kill++) {
    const studying = students.map(student => student.study())
    await setTimeout(20 + Math.random() * 200)
    service.child.kill('SIGKILL')
    await Promise.all(studying)
    service = await startService('ours', file)
    for (const student of students) {
      student.device.address = service.address
      await student.check()
    }
  }
  service.child.kill()
  return students.reduce((sum, { confirmed }) => sum + confirmed, 0)
}

/** Sends answers one by one, and repeats requests without a response. */
class Student {
  confirmed = 0
  private request = newUuid()

  constructor(readonly device: Device) {}

  async study() {
    while (await this.tell()) {}
  }

  private async tell() {
    const { device, request } = this
    const answer = { userId: device.userId, topicId: '-100', appId, answerNum: 1 }
    const counted = [CardUserStatistic.create(answer)]
    try {
      await device.call('updateCardUserStatistics', { counted }, { [requestHeader]: request })
    } catch (error) {
      // `fetch` throws this error if the server can't be reached.
      if (error instanceof TypeError) return false
      throw error
    }
    this.confirmed++
    this.request = newUuid()
    return true
  }

  async check() {
    await this.tell()
    const { device, confirmed } = this
    const found = await device.call('getCardUserStatistics', {
      userId: device.userId,
      topicId: '-100',
      appId,
      since: -1,
    })
    const kept = found[0]?.answerNum
    if (kept !== confirmed) throw new Error(`${confirmed} answers were confirmed, ${kept} are kept`)
  }
}
