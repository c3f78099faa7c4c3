/*
 * Leads a guest through a course: reading lessons, joining with a new account, writing in the
 * discussion and searching. Then the network is taken away and the app is opened anew, so that
 * whatever is shown from there on has to come from the device. The steps build on each other, as
 * the read marks and the membership from the first half are what the second half looks for.
 */
import { expect, type Page } from '@playwright/test'
import { openMenu, register } from './accounts'
import { button, goOffline, heading, open, test } from './app'

const course = 'Fractions in a week'

async function openCourse(page: Page) {
  await openMenu(page, 'Classes')
  await page.locator('app-course-item').getByRole('button', { name: course }).tap()
  await expect(heading(page, course).first()).toBeVisible()
}

test('a guest reads a lesson, joins the course, and has all of it without a network', async ({
  page,
}) => {
  test.slow()
  await openCourse(page)
  await page.getByRole('tab', { name: 'Lesson' }).tap()
  await button(page, 'The same amount, in other pieces').tap()
  await button(page, /^Adding and subtracting/).tap()
  await expect(heading(page, 'Adding and subtracting')).toBeVisible()
  await expect(button(page, /^Adding fractions/)).toBeVisible()
  await button(page, 'Back').tap()
  // A locator is looked up anew at each use, so this one also counts the read lessons after the
  // app was opened again. Two were opened, the second from within the first.
  const visited = page.locator('app-lesson-item').filter({ has: page.locator('.read') })
  await expect(visited).toHaveCount(2)

  await page.getByRole('tab', { name: 'Content' }).tap()
  await button(page, 'Join course').first().tap()
  // Joining interrupts a guest with the registration. Afterwards the course must be joined without
  // a second tap.
  await register(page, 'mai-anh', 'Mai Anh')
  await expect(page.getByText('Joined', { exact: true })).toBeVisible()
  await page.getByRole('tab', { name: 'Member (1)' }).tap()
  await expect(page.locator('app-person')).toContainText('Mai Anh')

  await page.getByRole('tab', { name: 'Discussion' }).tap()
  const talk = page.getByRole('tabpanel', { name: 'Discussion' })
  await talk.getByRole('textbox').fill('Who else begins today?')
  await talk.getByRole('button', { name: 'Send' }).tap()
  await expect(page.getByRole('tab', { name: 'Discussion (1)' })).toBeVisible()

  await button(page, 'Back').tap()
  const courses = page.locator('app-course-item')
  await page.getByRole('combobox').selectOption('My courses')
  await expect(courses).toHaveCount(1)
  await button(page, 'Search').tap()
  await page.getByRole('searchbox').fill('memory')
  await expect(courses, 'the search finds other courses too').toContainText('How memory works')

  await goOffline(page)
  await open(page)
  await openCourse(page)
  await expect(page.getByText('Joined', { exact: true })).toBeVisible()
  await page.getByRole('tab', { name: 'Lesson' }).tap()
  // These lessons were read before there was an account, so the marks must have survived both the
  // registration and the new start.
  await expect(visited).toHaveCount(2)
  await button(page, 'What a fraction says').tap()
  await expect(page.locator('mjx-container').first()).toBeVisible()
  await page.getByRole('tab', { name: 'Document' }).tap()
  // The document opens in a tab of its own, so the event has to be listened for before the tap.
  const sheet = page.waitForEvent('popup')
  await button(page, /^The fraction wall/).tap()
  await expect((await sheet).getByRole('heading', { name: 'The fraction wall' })).toBeVisible()
})
