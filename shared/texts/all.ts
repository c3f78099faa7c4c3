import type { Language } from '.'
import { en, type Messages } from './en'
import { fr } from './fr'
import { vi } from './vi'

/** The messages in all languages. The app loads only those that it shows. */
export const allMessages: Readonly<Record<Language, Messages>> = { en, fr, vi }
