/** The methods of the service and the format of messages, in a file of their own: see `loadFormat`. */
export { methods } from '../../shared/wire/methods'
export { knownFields, readReply, writeRequest } from '../../shared/wire/wire'
