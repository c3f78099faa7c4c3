import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'

/** Nothing for people who don't show the learner how far they are. */
export const levelOf = ({ level, privacy }: Profile) => (privacy ? `${text('level')} ${level}` : '')

/** The level and experience of somebody who shows them. */
export const standingOf = (person: Profile) =>
  joined(levelOf(person), person.privacy && text('experienceAmount', person.experience))

/** The facts that are known, with dots between them. */
export const joined = (...facts: (string | number)[]) => facts.filter(Boolean).join(' · ')
