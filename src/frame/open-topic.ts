import { hasPractice, isLesson } from '../../shared/learning/topics'
import type { Card, Topic } from '../../shared/records'
import { type GameOptions, goTo, type Place } from '../core/places'
import { learner } from '../data/learner/learner'
import { sounds } from '../device/sounds'

/** Opens a topic, depending on its type: a practice, its cards, a lesson, or a list of topics. */
export function openTopic(topic: Topic, previous: Place, parent = topic) {
  if (hasPractice(topic)) {
    practise([topic], previous, parent)
  } else if (topic.totalCardNum > 0) {
    goTo({ name: 'topic', topic, parent, previous })
  } else if (isLesson(topic)) {
    goTo({ name: 'lesson', topic, previous })
  } else {
    goTo({ name: 'folder', topic, previous })
  }
}

/** Starts a game with all cards of the topics, or with some of them. */
export function practise(
  topics: Topic[],
  previous: Place,
  topic = topics[0],
  mode: GameOptions['mode'] = 'practice',
  cards?: Card[],
) {
  sounds.play('SFX_Play.mp3')
  // The big button goes on with it.
  if (topics.length === 1) {
    learner().kept.save('chosen topic', topics[0]!.id!).catch(console.warn)
  }
  goTo({ name: 'game', mode, source: 'TOPIC', topic, topics, cards, previous })
}
