/*
 * Builds one long page of widget samples and renders it into the body. The samples at the top are
 * plain data; the functions below them make one section each, and `kit` puts these together under
 * one style sheet. Order matters at the end: the language is set first, then `kit` runs and looks
 * up its texts, and last two buttons that are on the page by then get their final state. Dialogs
 * open only when their button is clicked.
 */
import { html, render, type TemplateResult } from 'lit'
import { Day } from '../../shared/basics/day'
import { Topic, TopicProgress } from '../../shared/records'
import { setLanguage, text } from '../../shared/texts'
import { languages } from '../../shared/texts/languages'
import { showAlert } from '../widgets/dialogs/alert'
import '../widgets/people/avatar'
import '../widgets/controls/button'
import '../screens/calendar/calendar'
import '../widgets/controls/checkbox'
import { choosePicture } from '../widgets/media/choose-picture'
import '../widgets/signs/dots'
import '../widgets/layout/expander'
import '../widgets/layout/header'
import '../widgets/controls/icon-button'
import { LanguagePicker } from '../widgets/dialogs/language-picker'
import { list } from '../widgets/layout/list'
import { type IconName, iconNames } from '../widgets/signs/icons'
import { listings } from './kit-listings'
import '../widgets/layout/list-item'
import { showLoading, startJob } from '../widgets/dialogs/loading'
import '../widgets/media/markup'
import '../widgets/layout/message'
import { NoteDialog } from '../games/feedback/note-dialog'
import { chooseOption } from '../widgets/dialogs/option-sheet'
import '../widgets/media/picture'
import '../screens/statistics/pie'
import '../widgets/people/profile'
import '../widgets/signs/progress-bar'
import '../widgets/signs/progress-ring'
import '../widgets/layout/refresher'
import type { Refresh } from '../widgets/layout/refresher'
import '../widgets/people/score-panel'
import '../widgets/controls/select'
import '../widgets/controls/stars'
import '../widgets/controls/switch'
import '../widgets/layout/tabs'
import { fill } from '../widgets/tell'
import '../widgets/controls/search'
import '../widgets/controls/text-field'
import { TextForm } from '../widgets/dialogs/text-form'
import { toast } from '../widgets/dialogs/toast'
import '../widgets/topics/bucket-picker'
import '../widgets/topics/topic-item'
import '../widgets/signs/badge'

/**
 * Shows every widget in all of its states. Only available in development; `?language=21` or `62`
 * switches the language.
 */

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
/**
 * Four times the same text, to see how a header copes with a title that is far too long.
 */
const longTitle = text('practiceResult').repeat(4)
/**
 * The start of the day, from which the samples below count, so that they stay around the present
 * whenever the page is opened.
 */
const today = Day.start(Date.now())

/**
 * Each row holds the distance from today, the reviews due and the questions practised: `[1, 7, 0]`
 * puts 7 due reviews and nothing practised on tomorrow. Days without a row, such as the one after
 * it, are missing from the map. The defaults aren't reached, as each row has all three numbers.
 */
const days = new Map(
  [
    [-3, 0, 12],
    [-1, 0, 105],
    [0, 24, 3],
    [1, 7, 0],
    [4, 130, 0],
  ].map(([offset = 0, due = 0, practised = 0]) => [Day.add(today, offset), { due, practised }]),
)

/**
 * Samples of different states: begun, without progress, complete, and one that starts nine days
 * from now. They all share the id 1, because none brings its own; an `id` in a row would win,
 * since the values are spread after it.
 */
const topics = [
  { name: 'Road signs', totalCardNum: 120, progress: TopicProgress.create({ progress: 45 }) },
  { name: 'Biển báo hiệu đường bộ và ý nghĩa của từng loại biển', totalCardNum: 86 },
  { name: 'First aid', totalCardNum: 40, progress: TopicProgress.create({ progress: 100 }) },
  { name: 'Simulations', totalCardNum: 40, startTime: Day.add(today, 9) },
  { name: 'Describe your city', type: 14, status: 3 },
].map(values => Topic.create({ id: '1', ...values }))

/**
 * The zeros are there on purpose as much as the numbers: they show how the picker looks where a
 * bucket is empty.
 */
const counts = { all: 120, wrong: 7, once: 31, twice: 22, passed: 48, bookmarks: 0, ignored: 0 }

/**
 * Each name is put after `--color-` in the page's style, so `box-1` shows `--color-box-1`. A name
 * without such a property would give a transparent swatch.
 */
const swatches = ['theme', 'action', 'dark', 'right', 'wrong', 'star', 'box-1', 'box-3', 'box-5']

/**
 * Makes the id from the title, so that a section can be reached by a fragment: "Signs and colours"
 * becomes `signs-and-colours`. Two sections with the same title would share an id, so titles have
 * to differ.
 */
const section = (title: string, content: unknown) =>
  html`<section id=${title.toLowerCase().replaceAll(' ', '-')}>
    <h2>${title}</h2>
    ${content}
  </section>`

/**
 * The buttons `done` and `failed` start without a state here. The loop at the end of the module
 * finds them by these ids and sets it, so an id that is changed here has to be changed there too.
 */
const buttons = () => html`
  <div class="row">
    <app-button>${text('startNow')}</app-button>
    <app-button look="secondary">${text('review')}</app-button>
    <app-button look="plain">${text('skip')}</app-button>
    <app-button look="danger" icon="delete">${text('delete')}</app-button>
  </div>
  <div class="row">
    <app-button state="busy">${text('save')}</app-button>
    <app-button look="secondary" state="busy">${text('save')}</app-button>
    <app-button id="done">${text('save')}</app-button>
    <app-button id="failed" look="secondary">${text('save')}</app-button>
    <app-button disabled>${text('save')}</app-button>
  </div>
  <app-button class="wide" icon="play">${text('tutorialPracticeTopicTitle')}</app-button>
  <div class="row">
    <app-icon-button icon="bell" label=${text('notifications')} count="7"></app-icon-button>
    <app-icon-button icon="comment" label=${text('comment')} count="128"></app-icon-button>
    <app-icon-button icon="menu" label=${text('menu')} dot></app-icon-button>
    <app-icon-button icon="bookmark" label=${text('bookmark')} pressed></app-icon-button>
    <app-icon-button icon="sound" label=${text('soundEffects')} disabled></app-icon-button>
    <app-badge count="3"></app-badge>
  </div>
  <div class="bar">
    <app-icon-button caption icon="bookmark" label=${text('bookmark')}></app-icon-button>
    <app-icon-button caption icon="note" label=${text('note')}></app-icon-button>
    <app-icon-button caption icon="discussion" label=${text('discussion')} count="4"></app-icon-button>
    <app-icon-button caption icon="report" label=${text('reportIssues')}></app-icon-button>
  </div>
`

/**
 * Options of the select are pairs of a value and its label, so 10 goes with "10". The value is
 * bound as a property and stays the number 20; as an attribute it would become a string and no
 * longer equal the number in its pair.
 */
const forms = () => html`
  <app-switch checked>${text('soundEffectsInApp')}</app-switch>
  <app-switch>${text('hintPracticeButton')}</app-switch>
  <app-select .options=${[10, 20].map(count => [count, String(count)])} .value=${20}
    >${text('numberOfQuestions')}</app-select
  >
  <div class="row">
    <app-checkbox checked>${text('bookmark')}</app-checkbox>
    <app-checkbox>${text('includePrivateCards')}</app-checkbox>
  </div>
  <app-text-field label=${text('email')} type="email" placeholder="name@example.org"></app-text-field>
  <app-text-field label=${text('password')} type="password" value="secret"></app-text-field>
  <app-text-field
    label=${text('account')}
    value="ab"
    error=${text('invalidAccountName')}
  ></app-text-field>
  <app-search></app-search>
  <app-text-field label=${text('note')} rows="2" value=${text('notePlaceholder')}></app-text-field>
`

/**
 * The rings show the two ends and something between. Labels are written by hand and have to be
 * kept in step with the values: 5/12 is about 42 percent, and the pie's sizes 3 and 1 make 3 / 4 =
 * 75%. `as const` keeps the icons from widening to plain strings.
 */
const progress = () => html`
  <div class="row">
    ${[0, 42, 100].map(value => html`<app-progress-ring .value=${value}></app-progress-ring>`)}
    <app-stars value="2.3"></app-stars>
  </div>
  <app-progress-bar value="42" label="5/12"></app-progress-bar>
  <app-progress-bar value="100"></app-progress-bar>
  <app-pie
    .segments=${[
      { size: 3, color: 'var(--color-right)', icon: 'right' as const, label: text('correct') },
      { size: 1, color: 'var(--color-wrong)', icon: 'wrong' as const, label: text('incorrect') },
    ]}
    ><strong>75%</strong></app-pie
  >
  <app-stars editable value="4"></app-stars>
  <app-dots></app-dots>
`

/**
 * Three headers for three situations: with the menu, with a way back and the long title, and with
 * the search already open.
 */
const headers = () => html`
  <app-header menu news heading="VEK" searchFor=${text('search')}>
    <app-icon-button icon="bell" label=${text('notifications')} count="3"></app-icon-button>
  </app-header>
  <app-header back heading=${longTitle}>
    <app-icon-button icon="more" label=${text('showMore')}></app-icon-button>
  </app-header>
  <app-header back searching searchFor=${text('enterSearchKeyword')}></app-header>
`

/**
 * The long name and its points share a row with an avatar before and a button after them, which go
 * into the slots `start` and `end`. What has no slot, like the progress bar, goes into the default
 * one.
 */
const lists = () => html`
  <div class="list">
    <app-list-item icon="statistics" heading=${text('statistics')} more></app-list-item>
    <app-list-item
      icon="calendar"
      heading=${text('reviewCalendar')}
      text=${text('calendarIntro')}
      more
    ></app-list-item>
    <app-list-item heading="Trần Thị Ánh Nguyệt" text="12 450 ${text('pointsUnit')}">
      <app-avatar slot="start" name="Trần"></app-avatar>
      <app-icon-button slot="end" icon="challenge" label=${text('challenge')}></app-icon-button>
    </app-list-item>
    <app-list-item still heading=${text('version')}><app-progress-bar value="30"></app-progress-bar></app-list-item>
  </div>
  <div class="list">
    <app-expander heading=${text('explanation')} open>
      <p class="inside">${text('levelCompletionNote')}</p>
    </app-expander>
  </div>
`

/**
 * The avatars go through what may be known of a person: a name alone, nothing, a picture with a
 * name, and a picture named as missing with a name that begins with a small accented letter.
 */
const people = () => html`
  <div class="row">
    <app-avatar name="Minh"></app-avatar>
    <app-avatar></app-avatar>
    <app-avatar picture="/images/icon/default-avatar.svg" name="Minh"></app-avatar>
    <app-avatar picture="missing.png" name="élodie"></app-avatar>
  </div>
  <app-profile name="Trần Thị Ánh Nguyệt" level="2" experience="100"></app-profile>
  <app-score-panel name="Trần Thị Ánh Nguyệt" listening="495" reading="230"></app-score-panel>
`

/**
 * Backslashes are doubled because these are ordinary strings: `\\[` arrives as `\[`, while a
 * single one would be dropped and leave `[`. In `\\frac` a single one would even turn into a form
 * feed. The texts are bound as properties, so Lit hands their tags to the element as a string and
 * doesn't make elements of them itself.
 */
const markup = () => html`
  <app-markup
    .text=${'The <b>energy</b> of a body is $E = mc^{2}$, and the sum is \\[\\sum_{i=1}^{n} i = \\frac{n(n+1)}{2}\\]'}
    .highlight=${['body']}
  ></app-markup>
  <app-markup
    .text=${'<math><msqrt><mi>a</mi><mo>+</mo><mi>b</mi></msqrt></math> from MathML, $\\mathbb{R} \\text{ là tập số thực}$'}
  ></app-markup>
  <app-markup
    .text=${'<table><tr><th>Speed</th><th>Distance</th></tr><tr><td>60 km/h</td><td>35 m</td></tr></table>'}
  ></app-markup>
  <app-picture src="/images/icon/practice.svg" style="--picture-height: 80px"></app-picture>
  <app-picture src="/images/missing.png"></app-picture>
`

/**
 * Three tabs with three panes, in a frame of fixed height. The refresher passes `until` along with
 * its event and gets a promise for it; here that is a mere wait of 1.5 seconds, where a screen
 * would hand over its loading.
 */
const pages = () => html`<div class="phone">
  <app-tabs
    .tabs=${[
      { label: text('vocabulary'), picture: '/images/icon/vocabulary.svg' },
      { label: text('practice'), icon: 'cards' },
      { label: text('statistics'), icon: 'statistics' },
    ]}
  >
    <div>
      <app-refresher
        @refresh=${(event: CustomEvent<Refresh>) => event.detail.until(wait(1500))}
      >
        <app-empty icon="cards" text=${text('noCardsYet')}
          ><app-button>${text('createWriting')}</app-button></app-empty
        >
      </app-refresher>
    </div>
    <div><app-failed></app-failed></div>
    <div><app-failed offline></app-failed></div>
  </app-tabs>
</div>`

/**
 * Each key serves twice, as the label of a button and in its id, so `alert` is opened by
 * `open-alert`. The values are functions so that nothing opens while the page is built, and their
 * texts are looked up at the click, after the language was set.
 */
const dialogs: Record<string, () => unknown> = {
  alert: () =>
    showAlert({ title: text('noticeTitle'), text: text('updateRequired'), buttons: [text('ok')] }),
  question: () =>
    showAlert({
      title: text('synchronize'),
      text: text('confirmGuestDataTakeOver', 'minh'),
      buttons: [text('synchronize'), text('cancel')],
    }),
  prompt: () =>
    showAlert({
      title: text('rateAndReview'),
      text: text('rateAppPrompt', 'VEK'),
      buttons: [text('ok'), text('remindMeLater')],
      insist: true,
    }),
  options: () =>
    chooseOption({
      title: text('fontSize'),
      options: [text('sizeSmall'), text('defaultOption'), text('sizeLarge'), text('sizeHuge')],
      selected: 1,
    }),
  // Unlike the sizes above, these options are objects with an icon each, and one of them is marked
  // as dangerous.
  actions: () =>
    chooseOption({
      title: text('question'),
      options: [
        { label: text('edit'), icon: 'edit' },
        { label: text('share'), icon: 'share' },
        { label: text('delete'), icon: 'delete', danger: true },
      ],
    }),
  note: () => new NoteDialog().show(),
  picture: choosePicture,
  // The first field has a text for when it is left empty, the second has none. `save` stores
  // nothing and answers `true` at once.
  form: () =>
    fill(new TextForm(), {
      heading: text('addCard'),
      fields: [
        { label: text('question'), missing: text('noQuestion') },
        { label: text('answer'), rows: 2 },
      ],
      save: async () => true,
    }).show(),
  // The picker gets its question before it is shown, so that its first rendering has the languages
  // already.
  language: () => {
    const picker = new LanguagePicker()
    picker.question = { languages, current: 62, otherCountry: text('otherCountry') }
    return picker.show()
  },
  toast: () => toast(text('offlineMode')),
  // `showLoading` returns the function that ends it. Without that call nothing here would take the
  // sign away after the 3 seconds.
  loading: async () => {
    const end = showLoading()
    await wait(3000)
    end()
  },
  // Goes through 0, 20, 40, 60, 80 and 100, six messages of 600 ms each, so the job ends after
  // about 3.6 seconds. The last wait leaves 100 percent readable before `end`.
  job: async () => {
    const job = startJob(text('updatingContent'))
    for (let percent = 0; percent <= 100; percent += 20) {
      job.say(`${text('updatingContent')} ${text('percent', percent)}`)
      await wait(600)
    }
    job.end()
  },
}

/**
 * The style stands in the page itself and not in a shadow root, so `body` and `section` reach the
 * whole document, and the shared list styles have to be put in as text through `cssText`.
 * `.scrolls` must stay after `.phone`: both set the overflow with equal weight, and the later rule
 * lets those frames scroll. Calling this before the language is set would fix the texts of the
 * sections in the wrong one.
 */
const kit = (): TemplateResult => html`
  <style>
    body {
      overflow: auto;
    }
    section {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--space-4);
      max-width: var(--page-width);
      margin: 0 auto;
      padding: var(--space-5) var(--space-4);
    }
    section > h2 {
      margin: 0;
      font-size: var(--text-xl);
    }
    .row {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-3);
    }
    .bar {
      display: flex;
      background: var(--color-surface);
    }
    ${list.cssText}
    .phone {
      height: 480px;
      overflow: hidden;
      border: 1px solid var(--color-line);
      border-radius: var(--radius-m);
    }
    .scrolls {
      overflow-y: auto;
    }
    .inside {
      margin: 0;
      padding: 0 var(--space-4) var(--space-4);
    }
    .swatch {
      width: 44px;
      height: 44px;
      border-radius: var(--radius-m);
    }
  </style>
  ${section(
    'Dialogs',
    html`<div class="row">
    ${Object.entries(dialogs).map(
      ([name, open]) =>
        html`<app-button id="open-${name}" look="secondary" @click=${open}>${name}</app-button>`,
    )}
  </div>`,
  )}
  ${section('Headers', headers())} ${section('Buttons', buttons())} ${section('Forms', forms())}
  ${section('Progress', progress())} ${section('Lists', lists())} ${section('People', people())}
  ${section(
    'Topics',
    html`${topics.map(
      (topic, position) =>
        html`<app-topic-item .topic=${topic} admin ?tips=${position === 0}></app-topic-item>`,
    )}<app-bucket-picker .counts=${counts} selected="wrong"></app-bucket-picker>`,
  )}
  ${section('Calendar', html`<app-calendar .days=${days}></app-calendar>`)}
  ${section('Markup', markup())} ${section('Pages', pages())}
  ${section('Listings', listings())}
  ${section(
    'Signs and colours',
    html`<div class="row">
        ${swatches.map(name => html`<span class="swatch" style="background: var(--color-${name})"></span>`)}
      </div>
      <div class="row">
        ${iconNames.map((name: IconName) => html`<app-icon name=${name} title=${name}></app-icon>`)}
      </div>`,
  )}
`

// Waits, because the rendering below reads its texts at once and isn't repeated. Without the
// parameter `get` returns null and 16 is taken; `?language=21` gives 21.
await setLanguage(Number(new URLSearchParams(location.search).get('language') ?? 16))
render(kit(), document.body)
// `render` has put the elements into the body by now, so the query finds them. Setting the
// attribute afterwards shows the buttons changing from no state to their result, and not only the
// result.
for (const state of ['done', 'failed'] as const) {
  document.querySelector(`app-button#${state}`)?.setAttribute('state', state)
}
