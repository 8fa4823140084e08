/*
 * Checks when leaving an editor asks a question and when it doesn't. One group leaves while a save
 * is still under way, then lets that save fail and expects the message on the page behind. The
 * other walks each editor from the table through changing, staying, discarding, and leaving with
 * nothing unsaved. An editor counts as left once its name field is gone.
 */
import { createGate, expect, test } from './garden'
import { onScreen } from './on-screen'

/** `save` where saving leaves the editor. */
const editors = [
  { what: 'a scene', way: [], entry: 'Dinner outside', name: 'Scene name', save: 'Save scene' },
  {
    what: 'a group of strips',
    way: ['Fence and pool'],
    entry: 'Edit group',
    name: 'Group name',
    save: 'Save',
  },
  {
    what: 'a group of lamps',
    way: ['Pool lights', 'Pool lamps'],
    entry: 'Edit group',
    name: 'Group name',
    save: 'Save',
  },
  { what: 'a linkage', way: ['Automation', 'State'], entry: 'Create state automation', name: 'Rule name' },
  { what: 'a strip', way: ['Fence strip'], entry: 'Light strip settings', name: 'Device name' },
]

test.describe('what is being saved asks nobody who leaves, and tells them where it fails:', () => {
  for (const { what, tab, entry, name, path, save, failure } of [
    {
      what: 'a scene',
      tab: 'Home',
      entry: 'Dinner outside',
      name: 'Scene name',
      path: /app-scenes-v1/,
      save: 'Save scene',
      failure: "Couldn't save the scene: Could not connect. Check your network and try again.",
    },
    {
      what: 'a schedule',
      tab: 'Automation',
      entry: 'Lights out',
      name: 'Name',
      path: /light-schedule-v1/,
      save: 'Save schedule',
      failure: 'Something else: Could not connect. Check your network and try again.',
    },
  ]) {
    test(what, async ({ page, garden }) => {
      const { button, field, tab: tabNamed, text } = onScreen(page)
      await garden.openAs('owner')
      await tabNamed(tab).tap()
      await text(entry).tap()
      await field(name).fill('Something else')
      await expect(button(save)).toBeEnabled()
      // The answer waits until the editor has been left. If it came earlier, the failure would
      // show in the editor instead.
      const answer = createGate()
      // Set only after the editor is open and filled, so that nothing loaded on the way there is
      // refused.
      await page.route(path, async (route) => {
        await answer.isOpen
        await route.fulfill({ status: 503, json: {} })
      })
      await button(save).tap()
      await button('Back').tap()
      await expect(page.getByRole('alertdialog')).toHaveCount(0)
      // With no question asked and the field gone, Back went through while the save was still
      // unanswered.
      await expect(field(name)).toHaveCount(0)
      answer.open()
      await expect(text(failure)).toBeVisible()
    })
  }
})

test.describe('nobody leaves behind unasked what they changed of', () => {
  for (const { what, way, entry, name, save } of editors) {
    test(what, async ({ page, garden }) => {
      const { button, field, text } = onScreen(page)
      // A label may be plain text or the name of a button, and may match both ways at once, hence
      // first().
      const press = (label: string) => text(label).or(button(label)).first().tap()
      const question = page.getByRole('alertdialog')
      await garden.openAs('owner')
      for (const label of way) await press(label)

      await press(entry)
      await field(name).fill('Something else')
      await button('Back').tap()
      await question.getByRole('button', { name: 'Keep editing' }).tap()
      // Keep editing has to leave the typed name as it was, not just the page open.
      await expect(field(name)).toHaveValue('Something else')
      await button('Back').tap()
      await question.getByRole('button', { name: 'Discard' }).tap()
      await expect(field(name)).toHaveCount(0)

      // The second visit leaves nothing unsaved: either the change is saved, or nothing was
      // changed at all. Neither may bring up the question.
      await press(entry)
      await expect(field(name)).toBeVisible()
      if (save) {
        await field(name).fill('Something else')
        await button(save).tap()
      } else await button('Back').tap()
      await expect(field(name)).toHaveCount(0)
      await expect(question).toHaveCount(0)
    })
  }
})
