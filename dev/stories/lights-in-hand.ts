// What somebody does with the lights on their phone: they press what the home tab and a light's own page offer, as long as it
// can be pressed.

import type { YardLightGroup } from '../../src/device-hub'
import { isOutdatedWish } from '../../src/device-hub/wishes'
import { LIGHT_SCENE_CATALOG, nextLightGroupPower } from '../../src/light-protocol'
import { createKeyValueStorage } from '../../src/platform/key-value.node'
import type { LightControl } from '../../src/screens/light/control/light-control'
import { isShownOn } from '../../src/screens/light/control/shown-effect'
import { DAILY_LIGHT_PRESETS } from '../../src/screens/light/daily-presets'
import { lightUpGroup } from '../../src/screens/light/groups/light-up-group'
import type { Phone } from './phone'
import { time } from './simulated-time'

export type Button = 'first strip' | 'second strip' | 'group' | 'evening' | 'night'
export type Look = 'preset' | 'effect' | 'color' | 'music'

/**
 * What was asked of a strip; null for a power that is to stay as it is, and a percentage only where it was asked for. `steps`
 * are the questions to the cloud that it may take, one after the other.
 */
export type Asked = { strip: number; on: boolean | null; percent?: number; steps?: number }

/** Which strips each scene switches on. */
const scenes = { evening: [true, true], night: [false, true] } as const

const blue = { red: 78, green: 145, blue: 220 }

/**
 * Most actions start their work with `begin` and return at once with what they asked of the
 * strips; the caller compares that with the strips later. An empty list means that nothing was
 * asked. Strips go by their index in the list of cloud ids, since a hub id has to be looked up in
 * the running app.
 */
export class LightsInHand {
  readonly #phone: Phone
  /** By cloud id. */
  readonly #strips: readonly string[]
  /**
   * By the strip's index. A page stays here when another one is looked at, until it is left or the
   * app ends.
   */
  readonly #pages = new Map<number, LightControl & { leave(): void }>()
  /** The page that they look at; others lie below it. */
  #front: { strip: number; blur: () => void } | null = null

  constructor(phone: Phone, strips: readonly string[]) {
    this.#phone = phone
    this.#strips = strips
  }

  /** A group of all strips, and the scenes. */
  async furnish() {
    const { hub } = this.#phone.app
    const { saveLightGroup, saveCloudScene } = hub.getState()
    const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: this.#strips }
    await this.#phone.use(() => saveLightGroup(group))
    // The scenes are saved under the names of the buttons, because `press` finds them by name.
    for (const [name, powers] of Object.entries(scenes)) {
      const actions = this.#strips.map(
        (deviceId, strip) => ({ deviceId, targetKind: 'device', on: powers[strip] ?? false }) as const,
      )
      await this.#phone.use(() => saveCloudScene({ name, icon: '☾', actions }))
    }
  }

  async rename(what: 'group' | 'scenes') {
    // Only the group gets a new name, the current time. The scenes change their icon instead,
    // since `press` would no longer find them under another name.
    const { lightGroups, cloudScenes, saveLightGroup, saveCloudScene } = this.#phone.app.hub.getState()
    const name = `${time.now}`
    this.#phone.begin(() =>
      what === 'group'
        ? Promise.all(lightGroups.map((group) => saveLightGroup({ ...group, name })))
        : Promise.all(cloudScenes.map((scene) => saveCloudScene({ ...scene, icon: '☀' }))),
    )
  }

  /** Gives what it asks for; nothing where the button can't be pressed. */
  press(button: Button): Asked[] {
    const { hub, sceneRuns } = this.#phone.app
    const { cloudScenes, lightGroups } = hub.getState()
    const switches = this.#switches()
    // These buttons are on the home tab, so no page is in front any more, even if the button turns
    // out not to be pressable.
    this.#lookAway()
    switch (button) {
      case 'first strip':
      case 'second strip': {
        const strip = button === 'first strip' ? 0 : 1
        const id = this.idOf(strip)
        if (!id) return []
        // An unknown power is null, and the button then asks for on.
        const on = !this.powerOf(strip)
        this.#phone.begin(() => switches.strip({ id, displayName: '' }, on))
        return [{ strip, on, steps: 2 }]
      }
      case 'group': {
        const [group] = lightGroups
        // Read before the work begins, as the press itself changes what is shown.
        const on = group ? nextLightGroupPower(this.groupPower(group)) : null
        if (!group || on === null) return []
        this.#phone.begin(() => switches.group(group, on))
        return this.#strips.map((_, strip) => ({ strip, on }))
      }
      case 'evening':
      case 'night': {
        const scene = cloudScenes.find(({ name }) => name === button)
        // A scene that is still running can't be started again.
        if (!scene || sceneRuns.getState().runningIds.has(scene.id)) return []
        this.#phone.begin(() => switches.scene(scene))
        // For 'night' this gives off for strip 0 and on for strip 1.
        return this.#strips.map((_, strip) => ({ strip, on: scenes[button][strip] ?? false }))
      }
    }
  }

  /** On the group's page. */
  colorGroup(percent: number): Asked[] {
    const { hub } = this.#phone.app
    const [group] = hub.getState().lightGroups
    if (!group) return []
    this.#lookAway()
    const power = this.groupPower(group)
    this.#phone.begin(() =>
      lightUpGroup(hub.getState, group, power, [
        ['light.color.setGlobal', { color: blue, brightnessPercent: percent }],
        ['light.brightness.set', { brightness: percent }],
      ]),
    )
    // A group that is at least partly lit is coloured without a claim about the power of its
    // strips. Otherwise they are to be switched on as well, which takes one more question: 7
    // instead of 6.
    const on = power === 'on' || power === 'mixed' ? null : true
    return this.#strips.map((_, strip) => ({ strip, on, percent, steps: on ? 7 : 6 }))
  }

  playOnGroup(number: number): Asked[] {
    const { hub } = this.#phone.app
    const [group] = hub.getState().lightGroups
    const effect = LIGHT_SCENE_CATALOG[number]
    if (!group || !effect) return []
    this.#lookAway()
    const { sceneId } = effect.descriptor
    this.#phone.begin(() =>
      hub.getState().executeLightGroupAction(group.id, 'light.scene.apply', { sceneId }),
    )
    return this.#strips.map((_, strip) => ({ strip, on: true, steps: 3 }))
  }

  async pressOnPage(strip: number): Promise<Asked[]> {
    const page = await this.#openPage(strip)
    if (!page) return []
    // Read after the page has opened and before the toggle, because the button means the opposite
    // of what the page shows at this moment.
    const on = !isShownOn(page.store.getState())
    this.#phone.begin(page.togglePower)
    return [{ strip, on, steps: 2 }]
  }

  async dim(strip: number, percent: number): Promise<Asked[]> {
    const page = await this.#openPage(strip)
    // Covers both a strip that isn't listed and a page that doesn't offer brightness.
    if (!page?.store.getState().can.brightness) return []
    this.#phone.begin(() => page.releaseBrightness(percent))
    return [{ strip, on: true, percent }]
  }

  async choose(strip: number, look: Look, number: number): Promise<Asked[]> {
    const page = await this.#openPage(strip)
    if (!page) return []
    const { can, capabilities } = page.store.getState()
    // The remainder turns any number from 0 up into a valid preset. The catalog of effects is read
    // without it, so a number beyond its end gives no effect and `choose` does nothing.
    const preset = DAILY_LIGHT_PRESETS[number % DAILY_LIGHT_PRESETS.length]
    const effect = LIGHT_SCENE_CATALOG[number]
    if (look === 'effect') {
      if (!effect || !can.scene(effect)) return []
      this.#phone.begin(() => page.applyScene(effect))
      return [{ strip, on: true }]
    }
    if (look === 'music') {
      if (!can.music) return []
      this.#phone.begin(page.music.startMusic)
      return [{ strip, on: true }]
    }
    if (!can.color || !capabilities || !preset) return []
    this.#phone.begin(() => (look === 'preset' ? page.applyDailyPreset(preset) : page.pickQuickColor(blue)))
    // A preset brings its own brightness, which can be checked later. A plain colour asks for
    // none, and spreading `false` adds no field.
    return [{ strip, on: true, ...(look === 'preset' && { percent: preset.brightness }) }]
  }

  async paint(strip: number, segment: number): Promise<Asked[]> {
    const page = await this.#openPage(strip)
    // Far from the strip its page leads to an editor instead.
    if (!page?.store.getState().light.isReady) return []
    // The segment is selected first, in the same go, so that the colour that follows has something
    // to apply to.
    this.#phone.begin(() => {
      page.segments.selectSegment(segment, true)
      return page.segments.pickSegmentColor(blue)
    })
    return [{ strip, on: true }]
  }

  async stopMusic(strip: number): Promise<Asked[]> {
    const page = await this.#openPage(strip)
    if (!page?.music.store.getState().isActive) return []
    this.#phone.begin(page.music.stopMusic)
    // Stopping the music says nothing about the power, so none is expected.
    return [{ strip, on: null }]
  }

  leavePage(strip: number) {
    // The page loses the focus before it is closed. A page that lies below another one is closed
    // without touching the one in front.
    if (this.#front?.strip === strip) this.#lookAway()
    const page = this.#pages.get(strip)
    this.#pages.delete(strip)
    if (page) this.#phone.begin(page.leave)
  }

  /** The app has ended, and everything with it. */
  forgetPages() {
    // Called directly and not through `begin`: the app that these pages belong to has ended, and
    // nothing is to be started on the phone for them.
    this.#front?.blur()
    this.#front = null
    for (const page of this.#pages.values()) page.leave()
    this.#pages.clear()
  }

  /**
   * Looked up each time, because the hub that knows the id is the one of the app that runs now. An
   * empty string means that the strip isn't listed.
   */
  idOf(strip: number): string {
    const { devices } = this.#phone.app.hub.getState()
    return devices.find(({ cloudDeviceId }) => cloudDeviceId === this.#strips[strip])?.id ?? ''
  }

  powerOf(strip: number): boolean | null {
    const { app, code } = this.#phone
    const { hub, runtimeStore } = app
    return this.#phone.live(() =>
      code.strips.shownStripPower(hub.getState(), runtimeStore.getState(), this.idOf(strip)),
    )
  }

  groupPower({ memberIds }: Pick<YardLightGroup, 'memberIds'>) {
    const { app, code } = this.#phone
    const { hub, runtimeStore } = app
    return this.#phone.live(() =>
      code.strips.stripGroupPower(hub.getState(), runtimeStore.getState(), memberIds),
    )
  }

  /** The strips whose pages are open. */
  get openPages() {
    return [...this.#pages.keys()]
  }

  /** What the page shows that they look at. */
  get page() {
    // With no page in front the index is -1, which no page has, so the result is null.
    const { strip = -1 } = this.#front ?? {}
    const page = this.#pages.get(strip)
    return page ? { strip, playsMusic: page.music.store.getState().isActive, ...page.store.getState() } : null
  }

  lookAt(strip: number) {
    const page = this.#pages.get(strip)
    // Looking again at the page in front does nothing; a second `focus` would replace the `blur`
    // of the first.
    if (!page || this.#front?.strip === strip) return
    this.#lookAway()
    this.#phone.begin(() => {
      this.#front = { strip, blur: page.focus() }
    })
  }

  #lookAway() {
    const front = this.#front
    // Cleared before the blur begins, so that the page isn't blurred twice.
    this.#front = null
    if (front) this.#phone.begin(front.blur)
  }

  #dependencies() {
    const { hub, runtimeStore: sessions, garden, toasts } = this.#phone.app
    const { messages } = this.#phone
    return {
      hub,
      sessions,
      garden,
      notify: toasts.getState().notify,
      reportError: (error: unknown) => {
        // The prefix matters: the story in `lights.test.ts` recognises failures by it. An
        // overtaken wish is no failure to the person, so it leaves no message.
        if (!isOutdatedWish(error)) messages.push(`failure: ${error}`)
      },
      keepWatch: () => () => true,
      watchGarden: () => () => true,
    }
  }

  #switches() {
    const { groupRuns: groups, sceneRuns: scenes } = this.#phone.app
    return this.#phone.code.lightSwitches.createLightSwitches({ ...this.#dependencies(), groups, scenes })
  }

  /** Null while the strip isn't listed. */
  async #openPage(strip: number): Promise<LightControl | null> {
    const known = this.#pages.get(strip)
    const lightId = this.idOf(strip)
    if (known) this.lookAt(strip)
    // A page that is already open comes to the front without a delay; only a new one takes the 1.5
    // seconds below.
    if (known || !lightId) return known ?? null
    const control = this.#phone.code.lightControl.createLightControl({
      ...this.#dependencies(),
      lightId,
      storage: createKeyValueStorage(),
    })
    this.#phone.begin(() => {
      // `open` returns the function that closes the page again. The page has to be in the map
      // before `lookAt`, which does nothing for a strip without one.
      this.#pages.set(strip, { ...control, leave: control.open() })
    })
    this.lookAt(strip)
    // They look at it first.
    await time.pass(1_500)
    return control
  }
}
