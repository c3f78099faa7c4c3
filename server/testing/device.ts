import { setTimeout } from 'node:timers/promises'
import { newUuid } from '../../shared/basics/uuid'
import { edition } from '../../shared/editions/chosen'
import { CardProgress, UserInfo } from '../../shared/records'
import { fieldsHeader, markHeader, requestHeader, sessionHeader } from '../../shared/wire/headers'
import type { ArgumentsOf, MethodName } from '../../shared/wire/methods'
import { knownFields, readReply, writeRequest } from '../../shared/wire/wire'

export const { appId } = edition

/** A refused call: the code tells why. */
export class CallFailed extends Error {
  constructor(
    readonly code: number,
    message = '',
  ) {
    super(message)
  }
}

/** The least that a learner's device has to be towards the service. */
export class Device {
  readonly id = newUuid()
  session = newUuid()
  userId = this.id
  /** As the last reply named it. */
  mark = -1
  /** How often a request is sent while the service is busy. */
  maxTries = 60
  /** Between two of them. */
  pauseMs = 500

  constructor(
    public address: string,
    /** The headers of all its requests. */
    private readonly headers = {},
  ) {}

  async signUp(account: string, more: Partial<UserInfo> = {}) {
    const known = { account, password: `of ${account}`, email: 'a@example.org' }
    const user = UserInfo.create({ ...known, ...more })
    const session = this.newSession()
    const args = { session, user, wasSignedIn: false, appId }
    return this.enter(await this.call('signUp', args), session)
  }

  async signIn(account: string, password = `of ${account}`) {
    const session = this.newSession()
    return this.enter(await this.call('signIn', { session, account, password, appId }), session)
  }

  /** It ends with the name of the device, by which the service knows it again. */
  private newSession() {
    return `${newUuid()}.${this.id}`
  }

  private enter(user: UserInfo | undefined, session: string) {
    if (user?.loginResult === 0) Object.assign(this, { userId: user.id, session })
    return user
  }

  async call<K extends MethodName>(name: K, args: ArgumentsOf<K>, headers = {}) {
    const request = writeRequest(`${this.address}/`, name, args)
    const named = { [requestHeader]: newUuid(), ...headers }
    let response = await this.post(request, named)
    // The service is busy, and has done nothing yet.
    for (let tries = 1; response.status === 503 && tries < this.maxTries; tries++) {
      await setTimeout(this.pauseMs)
      response = await this.post(request, named)
    }
    const reply = readReply(name, await response.text())
    if ('exception' in reply) throw new CallFailed(reply.exception.code, reply.exception.message)
    this.mark = Number(response.headers.get(markHeader) ?? this.mark)
    return reply.result
  }

  post(body: string, headers = {}) {
    return fetch(`${this.address}/tavrin/dataservice`, {
      method: 'POST',
      headers: {
        'Content-Type': 'text/x-gwt-rpc; charset=utf-8',
        [sessionHeader]: this.session,
        [requestHeader]: newUuid(),
        [fieldsHeader]: knownFields,
        ...this.headers,
        ...headers,
      },
      body,
    })
  }

  progress(cardId: string, changes: Partial<CardProgress> = {}) {
    const { userId } = this
    const id = `${cardId}_${userId}`
    return CardProgress.create({ id, userId, appId, cardId, lastUpdate: Date.now(), ...changes })
  }
}
