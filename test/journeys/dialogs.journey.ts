import type { Page } from '@playwright/test'
import type { DialogProps } from '@/shell/dialogs/store'
import { storeOf } from '../storeOf'
import { expect, openTab, startApp, test } from './boards'

type Question = DialogProps<'YesNoDialog'>

/** Asks questions one after the other, as a feature would; gives the list that the answers go to. */
async function ask(page: Page, questions: Question[]) {
  const answers: string[] = []
  await page.exposeFunction('answered', (answer: string) => answers.push(answer))
  const store = await storeOf(page, 'dialog')
  await store.evaluate((dialogs, questions) => {
    const { answered } = window as unknown as { answered: (answer: string) => void }
    const next = () => {
      const question = questions.shift()
      if (!question) return
      const answer = (word: string) => () => {
        answered(`${word} to ${question.title}`)
        dialogs.close()
        next()
      }
      dialogs.open('YesNoDialog', question, { yes: answer('yes'), no: answer('no') })
    }
    next()
  }, questions)
  return answers
}

test('questions are answered from the keyboard, each by its own press', async ({ page }) => {
  await startApp(page)
  const opener = page.getByText('Deutsch')
  await opener.focus()
  const answers = await ask(page, [
    { title: 'Copy?', text: 'See <a href="/">the manual</a>.' },
    { title: 'Erase?', text: 'All of it.', destructive: true },
  ])
  await expect(page.getByRole('button', { name: 'Yes' })).toBeFocused()
  await page.keyboard.press('Escape')
  await page.mouse.click(5, 5)
  await page.keyboard.press('Control+k')
  await page.keyboard.press('Enter')

  await expect(page.getByRole('dialog', { name: 'Erase?' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'No' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(opener).toBeFocused()
  expect(answers).toEqual(['yes to Copy?', 'no to Erase?'])
})

test('a page stays where it is when its dialog closes', async ({ page, makeBoard }) => {
  await openTab(page, await makeBoard(), 'osd')
  const button = page.getByRole('button', { name: 'Font manager' })
  const header = page.getByRole('heading', { name: 'OSD', exact: true })
  const { x = 0, y = 0 } = (await button.boundingBox()) ?? {}
  const before = await header.boundingBox()
  // `click` would scroll by itself.
  await page.mouse.click(x + 9, y + 9)
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(button).toBeFocused()
  expect(await header.boundingBox()).toEqual(before)
})

test('a long text leaves its buttons within reach on a small, enlarged screen', async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await startApp(page, { uiScale: 1.5 })
  const answers = await ask(page, [{ title: 'Long', text: '<p>One line of many.</p>'.repeat(99) }])
  await page.getByRole('button', { name: 'Yes' }).click()
  expect(answers).toEqual(['yes to Long'])
})
