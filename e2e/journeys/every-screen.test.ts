// In Spanish, which has the longest words.

import type { Page } from '@playwright/test'
import { seeded, seededPassword } from '../../dev/cloud/seed'
import type { RootStackParamList, RouteName } from '../../src/screens/navigation'
import { enlargeText } from '../showroom/enlarge-text'
import { expect, test } from './garden'
import { findCutOffParts, findUnclearControls, isAtRest, openScreen } from './inside-the-app'

test.use({ locale: 'es-ES' })

const fencePoolGroup = '00000000-0000-4000-8000-000000000040'
const poolLampsGroup = '00000000-0000-4000-8000-000000000041'
const light = { lightId: seeded.stripIds[0] }
const controller = { deviceId: seeded.controllerId }

/**
 * No screen is optional in this type, so a new route fails the type check until it is listed with
 * its parameters.
 */
type Screens = { [Name in RouteName]: RootStackParamList[Name] }

/**
 * A function and not a constant, because the irrigation controller is added while the test runs
 * and its id is known only then.
 */
const screensWith = (irrigation: { deviceId: string }): Screens => ({
  Login: undefined,
  Register: undefined,
  AuthVerify: { purpose: 'register', mode: 'email', account: 'maria.fernandez.delaiglesia@example.com' },
  ForgotPassword: undefined,
  ResetPassword: { account: seeded.owner.email },
  LegalDocument: { document: 'privacyPolicy' },
  Notifications: undefined,
  AccountDetails: undefined,
  InstallerProfile: undefined,
  Settings: undefined,
  Tabs: { screen: 'Devices' },

  YardSwitch: undefined,
  YardManagement: undefined,
  YardProfile: undefined,
  YardAreas: undefined,
  YardAreaDetail: { area: 'Patio' },
  YardMembers: undefined,
  MemberDetail: { memberId: seeded.member.id },
  AddMember: undefined,
  TransferYard: undefined,
  CreateYard: undefined,

  AddDevice: undefined,
  ScanAddDevice: undefined,
  DeviceManagement: undefined,
  DeviceArea: { kind: 'local', id: seeded.stripIds[0] },
  Controller: undefined,
  ControllerSettings: undefined,
  ChannelEditor: { channelId: 1 },

  LightDevice: light,
  LightColorControl: light,
  LightMusicControl: light,
  LightDoodleControl: light,
  LightDeviceSettings: light,
  LightLengthCalibration: light,
  LightFirmwareUpdate: light,
  LightMusicSettings: light,
  LightGroup: { groupId: fencePoolGroup },
  LightGroupMembers: { groupId: fencePoolGroup },
  GroupEditor: { groupId: fencePoolGroup },
  LightGroupEffectEditor: { groupId: fencePoolGroup, groupRevision: 1 },
  LightDiyEditor: light,
  LightSegmentEditor: light,

  IrrigationDevice: irrigation,
  IrrigationSeasonSettings: irrigation,
  IrrigationDeviceSettings: irrigation,
  IrrigationSiteDetail: { ...irrigation, siteNumber: 1 },
  IrrigationProgramEditor: { ...irrigation, slot: 1 },
  IrrigationProgramPreview: { ...irrigation, slot: 1 },
  IrrigationProgramBackups: irrigation,

  MultiChannelLightDevice: controller,
  MultiChannelLightChannel: { ...controller, channelId: 1 },
  MultiChannelLightLamp: { ...controller, targetKind: 'group', targetId: poolLampsGroup },
  MultiChannelLightSettings: controller,
  MultiChannelLightGroupEditor: controller,
  UnifiedGroupEditor: undefined,
  UnifiedGroup: { groupId: 'none' },
  SceneEditor: undefined,
  ScheduleEditor: { source: 'automation' },
  LinkageEditor: undefined,
})

test.describe('with the smallest phone and text at twice its size', () => {
  test.use({ viewport: { width: 320, height: 640 } })

  test('nothing is cut off on any screen', async ({ page, garden: { world } }) => {
    // A single test walks through the whole list of screens, which takes longer than an ordinary
    // journey.
    test.setTimeout(180_000)
    // A single long word can't be wrapped at a space, so it shows whether a name has enough room.
    for (const scene of world.scenes) scene.name = 'Cumpleaños'
    // The controller's card then has a line that says so.
    for (const controller of Object.values(world.controllers))
      controller.schedulesDelivery = { settlesAt: 0, outcome: 'failed' }
    // The result holds only screens with something wrong. Comparing it with an empty object makes
    // a failure print the names of those screens and the parts concerned.
    expect(await lookAtEveryScreen(page, { textSize: 2, find: findCutOffParts })).toEqual({})
  })

  test('nor in the sheets with the longest words', async ({ page }) => {
    await signIn(page, 2)
    for (const { screen, opener, longest } of [
      { screen: 'LightDiyEditor', opener: /^Elegir efecto/, longest: 'Estroboscopio' },
      { screen: 'LightDeviceSettings', opener: 'Eliminar dispositivo', longest: /sin corriente o retirado$/ },
    ]) {
      await open(page, screen, light)
      await page.getByRole('button', { name: opener }).tap()
      // The longest text has to be in the sheet before anything is measured, or an unfinished
      // sheet would pass.
      await page.getByRole('dialog').getByText(longest).waitFor()
      // A sheet is on its way in for a moment.
      await expect.poll(() => page.evaluate(findCutOffParts, 2)).toEqual([])
      // The sheet must be gone before the next screen opens, because the dialog is looked up by
      // its role alone.
      await page.keyboard.press('Escape')
      await expect(page.getByRole('dialog')).toBeHidden()
    }
  })
})

test('every control has a name of its own and room for a thumb', async ({ page }) => {
  test.setTimeout(180_000)
  expect(await lookAtEveryScreen(page, { textSize: 1, find: findUnclearControls })).toEqual({})
})

/**
 * The find function is sent into the page and runs there, so it can use nothing from this module
 * except the text size it is given.
 */
type Look = { textSize: number; find: (textSize: number) => string[] }

/** What is found, by the screen's name. */
async function lookAtEveryScreen(page: Page, { textSize, find }: Look) {
  // The listeners are attached before signing in, so errors from the very first page on are
  // collected too.
  const complaints: string[] = []
  page.on('console', (message) => {
    if (message.type() === 'error') complaints.push(message.text())
  })
  page.on('pageerror', (error) => complaints.push(error.message))
  await signIn(page, textSize)

  const screens = screensWith(await addIrrigationController(page))
  const found: Record<string, string[]> = {}
  for (const [name, params] of Object.entries(screens)) {
    await open(page, name, params)
    // Asked again without a pause until the screen is at rest. Measuring during a transition would
    // report parts that are merely on their way.
    await expect.poll(() => page.evaluate(isAtRest), { intervals: [0], timeout: 30_000 }).toBe(true)
    const here = await page.evaluate(find, textSize)
    if (here.length > 0) found[name] = here
  }
  // An error on the console fails the test here, even if no screen has anything else to report.
  expect(complaints).toEqual([])
  return found
}

async function signIn(page: Page, textSize: number) {
  // Registered before the page is opened, because an init script runs ahead of the page's own
  // scripts from the next navigation on. The route below has to be in place by then for the same
  // reason.
  await page.addInitScript(enlargeText, textSize)
  // Phones tell an app how large its texts are, browsers don't.
  await page.route(/\/index-\w+\.js$/, async (route) => {
    // The real bundle is fetched and only its text is altered: with a size of 2, "fontScale:1,"
    // becomes "fontScale:2,", and with 1 it stays as it is. The replacement depends on this exact
    // spelling in the built code.
    const response = await route.fetch()
    const code = await response.text()
    await route.fulfill({ response, body: code.replaceAll('fontScale:1,', `fontScale:${textSize},`) })
  })
  await page.goto('/')
  // The fields are taken by their position, so the sign-in doesn't depend on the language of the
  // labels.
  const fields = page.getByRole('textbox')
  await fields.first().fill(seeded.owner.email)
  await fields.last().fill(seededPassword)
  await fields.last().press('Enter')
  // The first device on the home tab shows that signing in has finished; screens opened sooner
  // would have no garden to show.
  await page.getByText('Patio strip').first().waitFor()
}

/**
 * A function evaluated in the page takes one argument only, so the name and the parameters travel
 * as a pair.
 */
const open = (page: Page, name: string, params?: object) =>
  page.evaluate(openScreen, [name, params] as [string, object | undefined])

/** With water running. */
async function addIrrigationController(page: Page) {
  await open(page, 'AddDevice')
  // The search narrows the list to this model first, since a tap by role accepts only a single
  // matching button.
  await page.getByPlaceholder('Buscar por modelo o nombre').fill('RQ164')
  await page.getByRole('button', { name: '· Añadir' }).tap()
  await page.getByRole('textbox', { name: 'Nombre', exact: true }).fill('Bancales')
  await page.getByRole('button', { name: 'Conectar y añadir' }).tap()
  await page.getByRole('tab', { name: 'Historial' }).waitFor()
  // Given as a string because simulatedDevices is a global of the page, which TypeScript doesn't
  // know here. It comes after the controller's own page has opened, so the device is already added
  // by then.
  await page.evaluate('simulatedDevices.irrigation.useKeypad(2, true)')
  // Its screen knows its id.
  return (await open(page, 'Tabs')) as { deviceId: string }
}
