/*
 * Plays the part of somebody else by changing garden.world directly while a page is already open,
 * then lets the user act on what the page still shows. The first test renames a scene between
 * opening and deleting it, so deleting takes a second confirmation. The others run from a table:
 * walk to a page, remove its device or group behind its back, press a button, and expect a message
 * with the name and a closed page.
 */
import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

test('a scene that somebody else has changed is shown before it is deleted', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  const question = page.getByRole('alertdialog')
  await garden.openAs('owner')
  await text('Evening welcome').tap()
  await button('Delete scene').waitFor()
  const scene = garden.world.scenes.find(({ name }) => name === 'Evening welcome')
  if (!scene) throw new Error('The garden has no such scene')
  // The object is altered in place, so the checks with toContain below still look for the same
  // scene by identity. Raising the revision by one makes what the page holds out of date.
  Object.assign(scene, { name: 'Late', revision: scene.revision + 1 })

  await button('Delete scene').tap()
  await question.getByRole('button', { name: 'Delete' }).tap()
  await expect(question).toContainText("Now it's “Late”: Sunset · Patio strip: On")
  // The first confirmation must delete nothing; it only brings up the new name and content.
  expect(garden.world.scenes).toContain(scene)
  await question.getByRole('button', { name: 'Delete' }).tap()
  await expect(text('Scene deleted')).toBeVisible()
  expect(garden.world.scenes).not.toContain(scene)
})

const [, fence] = seeded.stripIds
const things = [
  { name: 'Fence strip', id: fence, way: ['Fence strip'], press: 'Fence strip, turn on' },
  { name: 'Fence strip', id: fence, way: ['Fence strip', 'Light strip settings'], press: 'Save settings' },
  { name: 'Fence strip', id: fence, way: ['Fence strip', 'Light strip settings'], press: 'Delete device' },
  { name: 'Pool lights', id: seeded.controllerId, way: ['Pool lights'], press: 'Zone 1 · Turn on' },
  { name: 'Pool lamps', id: null, way: ['Pool lights', 'Pool lamps'], press: 'Save' },
]

test.describe('what somebody else has removed says so by its name, and its page closes', () => {
  for (const { name, id, way, press } of things) {
    test(`${way.join(', ')}: ${press}`, async ({ page, garden }) => {
      const { button, field, text } = onScreen(page)
      await garden.openAs('owner')
      for (const label of way) await text(label).or(button(label)).first().tap()
      await button(press).waitFor()
      await garden.untilRead()
      if (press === 'Save settings') await field('Device name').fill('Something else')

      // An unbound device gives undefined here, which isn't null. The row with the null id
      // therefore finds no device, and the groups of the controllers are emptied instead.
      const device = garden.world.devices.find(({ binding }) => binding?.deviceId === id)
      if (device) device.binding = null
      else for (const records of Object.values(garden.world.controllers)) records.groups = []
      await button(press).tap()
      await expect(text(`“${name}” is no longer in this garden`)).toBeVisible()
      await expect(button(press)).toHaveCount(0)
      await expect(page.getByRole('alertdialog')).toHaveCount(0)
    })
  }
})
