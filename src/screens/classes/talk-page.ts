import { html } from 'lit'
import { counted, text } from '../../../shared/texts'
import type { Talk } from '../../data/people/talk'
import type { ViewPage } from '../../frame/paged-view'
import '../talk/talk'

/** The tab with the comments on a course or a lesson. */
export const talkPage = (talk: Talk, count: number): ViewPage => ({
  label: count > 0 ? counted(text('discussion'), count) : text('discussion'),
  icon: 'discussion',
  content: html`<app-talk .talk=${talk}></app-talk>`,
  fills: true,
})
