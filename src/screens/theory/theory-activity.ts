/*
 * Copies what the place holds into the view once, at construction, and derives the language, the
 * font size and the start button from the topic and the settings. When the view tells `start`,
 * practice opens for this one topic, with the current place passed along.
 */
import { hasPractice } from '../../../shared/learning/topics'
import { usableFont, usableLanguage } from '../../../shared/records/repairs'
import type { Place } from '../../core/places'
import { settings } from '../../core/settings'
import { Activity } from '../../frame/activity'
import { practise } from '../../frame/open-topic'
import { TheoryView } from './theory-view'

/** Shows the theory pages of a topic, with a button to practise it. */
export class TheoryActivity extends Activity<'theory'> {
  readonly view = new TheoryView()

  constructor(place: Place<'theory'>) {
    super(place)
    const { topic, pages } = place
    this.view.heading = topic.name
    this.view.emblem = topic
    this.view.pages = pages
    this.view.language = usableLanguage(topic.languageId)
    // If `usableFont` returns 2, for example, the pages start at 1.5em.
    this.view.size = usableFont(settings().gameFont) - 0.5
    this.view.canStart = hasPractice(topic)
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('start', () => practise([this.place.topic], this.place))
  }
}
