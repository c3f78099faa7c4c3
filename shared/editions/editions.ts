/** All editions, by the name that the environment variable `EDITION` selects. */
export { general } from './general.ts'
export { listening } from './listening.ts'
