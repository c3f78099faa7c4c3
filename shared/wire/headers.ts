/** Additional headers that aren't part of the original format. */
export const sessionHeader = 'X-Session'
/** The request id, which stays the same for retries. */
export const requestHeader = 'X-Request'
/** The mark of the latest change in a response. */
export const markHeader = 'X-Mark'
/** The latest start of the service that has changed the learner's rows, beside a mark. */
export const startHeader = 'X-Start'
/** Marks the service's own refusals of files: a proxy's may end when its settings change. */
export const refusalHeader = 'X-Refusal'
/** The additional fields of records that the app knows; absent if there are none. */
export const fieldsHeader = 'X-Fields'
