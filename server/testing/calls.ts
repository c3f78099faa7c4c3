/*
 * Writes one request for each entry of methods, with arguments made from the kinds of its
 * parameters. valueFor builds them, and calls itself for what lists and maps hold.
 */
import { CardProgress } from '../../shared/records'
import type { Field } from '../../shared/records/fields'
import { type Method, type MethodName, methods } from '../../shared/wire/methods'
import { recordNamed } from '../../shared/wire/types'
import { writeRequest } from '../../shared/wire/wire'
import { appId } from './device'

/** A request of every method, with plain values that name this user. */
export const everyCall = (userId: string) =>
  (Object.entries(methods) as [MethodName, Method][]).map(([name, { parameters }]) => {
    const entries = Object.entries(parameters)
    const args = entries.map(([parameter, field]) => [parameter, valueFor(field, userId)])
    return { name, request: writeRequest('/', name, Object.fromEntries(args)) }
  })

function valueFor(field: Field, userId: string): unknown {
  const { kind, isId, element, key } = field
  switch (kind) {
    case 'text':
      return userId
    case 'boolean':
      return true
    case 'list':
      return [valueFor(element!, userId)]
    case 'map':
      return new Map([[valueFor(key!, userId), valueFor(element!, userId)]])
    case 'record':
      // create gets a userId and an id whatever the record is. The id is the user's where the
      // record has a text as id, and '7' otherwise.
      return recordNamed(field.record)!.create({ userId, id: isTextId(field) ? userId : '7' })
    case 'any':
      return CardProgress.create({ id: `7_${userId}`, userId, appId })
    default:
      // A kind without a case above ends up here too.
      return isId ? appId : 1
  }
}

const isTextId = ({ record }: Field) =>
  recordNamed(record)!.fields.some(([name, { kind }]) => name === 'id' && kind === 'text')
