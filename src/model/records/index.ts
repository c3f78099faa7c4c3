import type { RecordType } from '../record'
import { CardData } from './cards'

export * from './cards'

/** Every declared record: what can travel, and what the checks walk through. */
export const allRecords: readonly RecordType[] = [CardData]
