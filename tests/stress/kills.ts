import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { startService } from '../../bench/start-service'
import { appId, Device } from '../../server/testing/device'
import { startPostgres } from '../../server/testing/postgres'
import { newUuid } from '../../shared/basics/uuid'
import { CardUserStatistic } from '../../shared/records'
import { Skill } from '../../shared/records/codes'
import { requestHeader } from '../../shared/wire/headers'
import { WireFailure } from '../../shared/wire/wire'

const services = 5
const killsEach = 20
const learners = 4

/** Kills services and databases under load. Throws if confirmed data are lost or something was done twice. */
export async function kills() {
  const folder = mkdtempSync(join(tmpdir(), 'kills-'))
  try {
    const files = Array.from({ length: services }, (_, index) => join(folder, `${index}.sqlite`))
    const answers = await Promise.all(files.map(killOften))
    const sum = answers.reduce((a, b) => a + b)
    console.log(`${services * killsEach} kills under load: all of ${sum} answers are there, once`)
    const shared = await killDatabase()
    console.log(`${killsEach} crashes of PostgreSQL: all of ${shared} answers are there, once`)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function killOften(file: string) {
  let service = await startService('ours', file)
  const students = await enroll(service.address)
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

/** Two processes share a PostgreSQL that crashes. Both go on once it is back; now and then one is killed too. */
async function killDatabase() {
  const database = await startPostgres()
  const processes = [await start(), await start()] as const
  async function start() {
    return { service: await startService('ours', database.url), students: [] as Student[] }
  }
  try {
    for (const each of processes) each.students = await enroll(each.service.address)
    const students = processes.flatMap(each => each.students)
    for (let kill = 0; kill < killsEach; kill++) {
      const studying = students.map(student => student.study())
      await setTimeout(20 + Math.random() * 500)
      await database.crash()
      await Promise.all(studying)
      await database.start()
      for (const each of processes) {
        const { exitCode } = each.service.child
        if (exitCode !== null) throw new Error('The database took a service with it')
        if (kill % 5 || each === processes[0]) continue
        each.service.child.kill('SIGKILL')
        each.service = await startService('ours', database.url)
        for (const { device } of each.students) device.address = each.service.address
      }
      for (const student of students) await student.check()
    }
    return students.reduce((sum, { confirmed }) => sum + confirmed, 0)
  } finally {
    for (const { service } of processes) service.child.kill('SIGKILL')
    await database.stop()
  }
}

let enrolled = 0

const enroll = (address: string) =>
  Promise.all(
    Array.from({ length: learners }, async () => {
      const device = new Device(address)
      await device.signUp(`learner-${++enrolled}`)
      device.maxTries = 1
      return new Student(device)
    }),
  )

/** Sends answers one by one, and repeats requests without a response. */
class Student {
  confirmed = 0
  private request = newUuid()

  constructor(readonly device: Device) {}

  async study() {
    while (await this.tell()) {}
  }

  /** Returns whether the service has answered. */
  private async tell() {
    const { device, request } = this
    const answer = { userId: device.userId, topicId: Skill.reading, appId, answerNum: 1 }
    const counted = [CardUserStatistic.create(answer)]
    try {
      await device.call('updateCardUserStatistics', { counted }, { [requestHeader]: request })
    } catch (error) {
      // What fetch throws when nobody is there, and what "try again" looks like.
      if (error instanceof TypeError || error instanceof WireFailure) return false
      throw error
    }
    this.confirmed++
    this.request = newUuid()
    return true
  }

  async check() {
    for (let tries = 0; !(await this.tell()); tries++) {
      if (tries > 50) throw new Error('The service does not come back')
      await setTimeout(200)
    }
    const { device, confirmed } = this
    const found = await device.call('getCardUserStatistics', {
      userId: device.userId,
      topicId: Skill.reading,
      appId,
      since: -1,
    })
    const kept = found[0]?.answerNum
    if (kept !== confirmed) throw new Error(`${confirmed} answers were confirmed, ${kept} are kept`)
  }
}
