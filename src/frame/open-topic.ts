import { type GameOptions, goTo, hasPlace, type Place } from '../core/places'
import { sounds } from '../device/sounds'
import type { Topic } from '../model/records'

/** Opens what a topic is: a lesson to read, a list of topics, or a practice of its cards. */
export function openTopic(topic: Topic, previous: Place, parent = topic) {
  if (topic.totalCardNum > 0) {
    practise([topic], previous, parent)
  } else if (hasPlace('lesson') && (topic.description.trim() || topic.videoScenario)) {
    goTo({ name: 'lesson', topic, previous })
  } else {
    goTo({ name: 'category', topic, previous })
  }
}

/** Begins a game over all cards of the topics. */
export function practise(
  topics: Topic[],
  previous: Place,
  topic = topics[0],
  mode: GameOptions['mode'] = 'practice',
) {
  sounds.play('SFX_Play.mp3')
  goTo({ name: 'game', mode, source: 'TOPIC', topic, topics, previous })
}
