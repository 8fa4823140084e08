// What two people can change at once, each with the app's own editor. A phone loads this with the rest of its code.

import { createIdempotentRequestTracker, createRequestId } from '../../src/cloud'
import type { ControllerPreviewSettings, ScheduleTargetSeed, StripDoodleDesign } from '../../src/domain'
import { tx } from '../../src/i18n'
import { sharedInstallerCard } from '../../src/screens/account/installer-card'
import {
  createGroupSave as createLampGroupSave,
  deleteGroup as deleteLampGroup,
} from '../../src/screens/controller/group/group-save'
import { createLightingMemory } from '../../src/screens/controller/lamp/lighting-memory'
import { sharedControllerBasics } from '../../src/screens/controller/settings/shared-controller-basics'
import { createCloudSource } from '../../src/screens/controller/source/cloud-source'
import { createGroupSave, deleteGroup as deleteStripGroup } from '../../src/screens/light/groups/group-save'
import { sharedStripBasics } from '../../src/screens/light/settings/settings-rules'
import { createEffectEditor } from '../../src/screens/light-controls/effects/effect-editor'
import { createEffectRequests } from '../../src/screens/light-controls/effects/effect-requests'
import type { Choice } from '../../src/screens/merge-edits'
import { sceneFormOf } from '../../src/screens/scenes/scene-form'
import { canSaveScene, createSceneSave, deleteScene } from '../../src/screens/scenes/scene-save'
import type { EditorRequest } from '../../src/screens/schedules/editor/contract'
import { createScheduleEditor } from '../../src/screens/schedules/editor/create-schedule-editor'
import { controllerScheduleSeed, lightDetailScheduleSeed } from '../../src/screens/schedules/model'
import { createSharedFields, type SharedFields } from '../../src/screens/shared-fields'
import { profileOf, sharedYardProfile } from '../../src/screens/yard/yard-input'
import type { LampGroup } from '../../src/state/lamps'
import { seeded } from '../cloud/seed'
import type { World } from '../cloud/world'
import type { App, Person } from './phone'

/** By name; what is left out isn't there. */
export type Fields = Record<string, unknown>

/**
 * One person's open form, used in the same way whatever is edited. The field names are those of
 * the subject's values, and some of them are device ids. What form gives is the present state,
 * with whatever a save has taken over from others. A save that gives false was held back or not
 * completed, while a failure is thrown.
 */
export type Editor = {
  form(): Fields
  change(field: string, value: unknown): void
  /** Gives whether it was saved. Fails with what the user is told. */
  save(): Promise<boolean>
  /** Also after a save. */
  staysOpen: boolean
  /** What its screen does when somebody leaves it after a failure. */
  giveUp?(): Promise<unknown>
  /** What its screen does at once when somebody leaves it. */
  leave?(): void
}

/** Gives what somebody else has made of it meanwhile, which is then still there; a second press deletes that. */
type Deletion = () => Promise<{ name: string } | null>

/** Of what is shown now. */
function deletionOf<Thing extends { name: string }>(
  first: Thing | undefined,
  remove: (seen: Thing) => Promise<Thing | null>,
): Deletion {
  // With A on the screen and A2 stored meanwhile, the first press gives A2 and remembers it, and
  // the second hands A2 to remove. A null result keeps what was seen, and with nothing to delete a
  // press gives null without calling remove.
  let seen = first
  return async () => {
    const changed = seen ? await remove(seen) : null
    seen = changed ?? seen
    return changed
  }
}

/**
 * Gets the names of the disputed fields and gives a choice for each in the same order, or null for
 * no choice at all.
 */
type Ask = (fields: string[]) => Promise<Choice[] | null>

/**
 * One kind of thing that two people may edit at once. A subject makes it, reads it from the
 * backend's world and opens it on a phone. The fields from read and those from an editor's form
 * share names and shape, so a change to one side needs the same change to the other.
 */
type Subject = {
  /** Of those who may change it, where others than usual may. */
  roles?: { anna?: Person; bert: Person }
  /** A text can be anything, everything else is one of these. */
  values: Record<string, 'text' | readonly unknown[]>
  /** Makes what the others then open. */
  prepare?(app: App): Promise<unknown>
  /** As the backend has it. */
  read(world: World): Fields | null
  /** Of what the cloud overwrites unasked: the request that reads it before a save. */
  isRead?(url: string, text: string): boolean
  /** The service that refuses its changes now and then, by the last part of its path. */
  refusedBy?: string
  /** Before the press on "Delete". */
  prepareDeletion?(app: App): Promise<Deletion>
  /** Null while this phone doesn't know it. */
  open(app: App, ask: Ask): Promise<Editor | null>
}

/**
 * The ids of these two strips double as field names in the scene and the strip group.
 */
const [patio, fence] = seeded.stripIds
const { controllerId, yardId, areaIds, lampIds } = seeded

/**
 * Each strip is a field of its own: true for on, false for off, undefined for a strip that isn't
 * in the scene. The fence has no undefined among its values, so at least one action is left.
 */
const scene: Subject = {
  values: { name: 'text', icon: ['☀', '☾', '✧'], [patio]: [true, false, undefined], [fence]: [true, false] },
  prepare: ({ hub }) =>
    hub.getState().saveCloudScene({
      name: 'Evening',
      icon: '☀',
      actions: [patio, fence].map((deviceId) => ({ deviceId, targetKind: 'device', on: true })),
    }),
  read: ({ scenes: [stored] }) => (stored ? sceneFields(stored) : null),
  prepareDeletion: async ({ hub }) =>
    deletionOf(hub.getState().cloudScenes[0], (seen) => deleteScene(hub, seen)),
  async open({ hub }, ask) {
    // What the form started from. A save gets both base and form, and adopt replaces both, so the
    // next save starts from what is stored by then.
    let base = hub.getState().cloudScenes[0] ?? null
    if (!base) return null
    let form = sceneFormOf(base)
    const save = createSceneSave({
      hub,
      newId: createRequestId(),
      // A dispute about an action is asked under the strip's id. It comes from this side's action
      // or, where this side has none, from the other's.
      choose: (disputes) =>
        ask(
          disputes.map((dispute) =>
            dispute.field === 'actions' ? ((dispute.mine ?? dispute.theirs)?.deviceId ?? '') : dispute.field,
          ),
        ),
      adopt(joined, stored) {
        form = joined
        base = stored
      },
    })
    return {
      staysOpen: false,
      form: () => sceneFields(form),
      change(field, value) {
        if (field === 'name' || field === 'icon') {
          form = { ...form, [field]: value }
          return
        }
        // The strip's old action goes first, so a strip never has two. Undefined adds nothing in
        // its place, which takes the strip out.
        const others = form.actions.filter(({ deviceId }) => deviceId !== field)
        const action = { deviceId: field, targetKind: 'device', on: value === true } as const
        form = { ...form, actions: value === undefined ? others : [...others, action] }
      },
      // A form that can't be saved gives false before any request is made, and so does a save that
      // ends with null.
      save: async () => canSaveScene(form) && (await save(base, form)) !== null,
    }
  },
}

/**
 * What a stored scene and an open form have in common, so that the same function can flatten both.
 */
type SceneFields = { name: string; icon: string; actions: readonly { deviceId: string; on: boolean }[] }
/**
 * With the patio on and the fence off, the result holds true under the patio's id and false under
 * the fence's. A strip without an action has no key at all.
 */
const sceneFields = ({ name, icon, actions }: SceneFields): Fields => ({
  name,
  icon,
  ...Object.fromEntries(actions.map(({ deviceId, on }) => [deviceId, on])),
})

/**
 * Membership is a field under the strip's id, either true or undefined. Only the fence is offered
 * as a change, so the patio stays a member.
 */
const stripGroup: Subject = {
  // A group keeps at least one member.
  values: { name: 'text', homeVisible: [true, false], [fence]: [true, undefined] },
  prepare: ({ hub }) =>
    hub.getState().saveLightGroup({
      name: 'Terrace',
      areaId: null,
      homeVisible: true,
      memberIds: [patio, fence],
    }),
  read: ({ lightGroups: [stored] }) => (stored ? groupFields(stored) : null),
  prepareDeletion: async ({ hub }) =>
    deletionOf(hub.getState().lightGroups[0], (seen) => deleteStripGroup(hub, seen)),
  async open({ hub }, ask) {
    let base = hub.getState().lightGroups[0] ?? null
    if (!base) return null
    // The type is taken from save, which is declared only below. That works because typeof in a
    // type reads no value.
    let form: Parameters<typeof save>[1] = base
    const save = createGroupSave({
      hub,
      newId: createRequestId(),
      choose: (disputes) => ask(disputes.map(({ field }) => field)),
      adopt(joined, stored) {
        form = joined
        base = stored
      },
    })
    return {
      staysOpen: false,
      form: () => groupFields(form),
      change(field, value) {
        if (field === 'name' || field === 'homeVisible') {
          form = { ...form, [field]: value }
          return
        }
        // Taken out first also when it is to stay, so a strip that is already a member isn't
        // listed twice. It moves to the end instead.
        const others = form.memberIds.filter((id) => id !== field)
        form = { ...form, memberIds: value ? [...others, field] : others }
      },
      async save() {
        // Only these three fields are handed to the save. An empty list of members is stopped
        // here, before any request.
        const { name, memberIds, homeVisible } = form
        return memberIds.length > 0 && (await save(base, { name, memberIds, homeVisible })) !== null
      },
    }
  },
}

type GroupFields = { name: string; homeVisible?: boolean; memberIds: readonly string[] }
/**
 * When homeVisible isn't known its key is left out rather than set to undefined. Members have true
 * under their id, and other strips have no key.
 */
const groupFields = ({ name, homeVisible, memberIds }: GroupFields): Fields => ({
  name,
  ...(homeVisible !== undefined && { homeVisible }),
  ...Object.fromEntries(memberIds.map((id) => [id, true])),
})

const lampGroup: Subject = {
  values: { name: 'text' },
  async prepare(app) {
    await readController(app)
    // This id belongs to the group itself; the one made in the next step belongs to the request.
    const group = { id: createRequestId(), type: 'rgbtw' as const, name: 'Pool', memberIds: [...lampIds] }
    await app.controllers.getState().saveGroup(controllerId, group, createRequestId())
  },
  read({ controllers }) {
    const stored = controllers[controllerId]?.groups[0]
    return stored ? { name: stored.name } : null
  },
  refusedBy: 'controller-groups-v1',
  async prepareDeletion({ controllers }) {
    const group = controllers.getState().find(controllerId)?.groups[0]
    const remove = (id: string) => controllers.getState().deleteGroup(controllerId, id, createRequestId())
    // The type is set here just as in prepare and open. Without a stored group deletionOf gets
    // undefined, and the press does nothing.
    return deletionOf<LampGroup>(group && { ...group, type: 'rgbtw' }, (seen) =>
      deleteLampGroup({ controllers, controllerId, remove }, seen),
    )
  },
  async open(app, ask) {
    await readController(app)
    const { controllers } = app
    const controller = controllers.getState().find(controllerId)
    const group = controller?.groups[0]
    if (!group) return null
    const { id, name, memberIds } = group
    const type = 'rgbtw' as const
    // Goes into base beside the fields and is undefined as long as no snapshot of the groups is
    // known.
    const revision = controller.groupSnapshot?.revision
    let base: Parameters<typeof save>[0] = { id, type, name, memberIds, revision }
    let form = { name, memberIds }
    const save = createLampGroupSave({
      controllers,
      controllerId,
      group: { id, type },
      // Makes a new request id each time it's called, so sending again counts as a request of its
      // own.
      send: (wanted) =>
        controllers.getState().saveGroup(controllerId, { ...wanted, type }, createRequestId()),
      choose: (disputes) => ask(disputes.map(({ field }) => field)),
      adopt(joined, stored) {
        form = joined
        base = stored
      },
    })
    return {
      staysOpen: false,
      form: () => ({ name: form.name }),
      change(field, value) {
        form = { ...form, [field]: value }
      },
      save: () => save(base, form),
      // Goes by the controller's id alone, so what is discarded isn't picked by group.
      giveUp: () => controllers.getState().discardGroupMutation(controllerId),
    }
  },
}

/** As its screens do when they open. */
async function readController({ controllers }: App) {
  const { refreshDetail, refreshGroups } = controllers.getState()
  // Each failure is swallowed on its own, so groups are still read when the detail can't be.
  // Callers that need the controller look it up afterwards and deal with its absence.
  await refreshDetail(controllerId).catch(() => {})
  await refreshGroups(controllerId).catch(() => {})
}

const profile: Subject = {
  values: { name: 'text', address: 'text', timeZone: ['Asia/Shanghai', 'Europe/London', 'Asia/Tokyo'] },
  prepare: ({ account }) =>
    account
      .getState()
      .updateYard(yardId, { name: 'By the pool', address: 'Lakeside 1', timeZone: 'Asia/Shanghai' }),
  // A null address becomes an empty text, so the field is a string either way.
  read: ({ yards: [yard] }) =>
    yard ? { name: yard.name, address: yard.address ?? '', timeZone: yard.timeZone } : null,
  isRead: (url) => url.includes('get_yard_v1'),
  async open({ account, client }, ask) {
    // Reads the garden first, since the form starts from what the account store holds.
    await account.getState().refreshHome()
    // Made once for each opened editor. Inside the callback below, which may run many times, each
    // run would get an empty tracker.
    const requests = createIdempotentRequestTracker()
    return editFields(ask, () => {
      // Taken from the store at each run, so that a garden refreshed meanwhile is the one compared
      // with.
      const { activeYard } = account.getState()
      if (!activeYard) throw new Error('no garden')
      const stored = profileOf(activeYard)
      return sharedYardProfile({
        yardId,
        stored,
        account: account.getState(),
        client: () => client,
        requests,
      })
    })
  },
}

/** As a screen has it that is drawn anew with each change. */
function editFields<Form extends Fields>(
  ask: Ask,
  shared: () => SharedFields<Form>,
  { staysOpen = false } = {},
): Editor {
  // Takes a function and not a result, so that the store's present state is looked at each time.
  // The choose given here stands after the spread and wins over one that shared brings along.
  const fields = createSharedFields<Form>(() => ({
    ...shared(),
    choose: (disputes) => ask(disputes.map(({ field }) => String(field))),
  }))
  const form = () => fields.now().form
  return {
    staysOpen,
    // Shows the fields as tidy leaves them, where the subject has a tidy at all.
    form: () => shared().tidy?.(form()) ?? form(),
    // The cast is needed because a key that is only known as a string can't be tied to the keys of
    // Form.
    change: (field, value) => fields.change({ [field]: value } as Partial<Form>),
    // The check gets the form as it was typed, not the tidied one. Where it fails, nothing is
    // saved and the result is false.
    save: async () => shared().canSave(form()) && fields.save(),
  }
}

/** Of the settings of strips and light controllers. */
const isSettingsRead = (url: string, text: string) =>
  url.includes('device-settings-v1') && text.includes('"list"')

const stripSettings: Subject = {
  // Only owners change the settings of a device.
  roles: { bert: 'owner' },
  values: { displayName: 'text', areaId: [null, ...areaIds] },
  // Devices without a binding are passed over, so the result is null until the strip is bound.
  read({ devices }) {
    const binding = devices.find((device) => device.binding?.deviceId === patio)?.binding
    return binding ? { displayName: binding.name, areaId: binding.areaId } : null
  },
  isRead: isSettingsRead,
  async open({ hub }, ask) {
    // Looked up anew at each use, because the list of devices can change while the editor is open.
    // A strip missing at the start gives null; one that goes missing later throws.
    const find = () => hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === patio)
    if (!find()) return null
    const shared = () => {
      const device = find()
      if (!device) throw new Error('no strip')
      return sharedStripBasics(device, hub.getState())
    }
    return editFields(ask, shared, { staysOpen: true })
  },
}

const controllerSettings: Subject = {
  roles: { bert: 'owner' },
  values: { name: 'text', area: ['Patio', 'Pool', 'Lawn'] },
  read({ devices, areas }) {
    const binding = devices.find((device) => device.binding?.deviceId === controllerId)?.binding
    // The area is a name here, as in the values above, while the strip's settings keep the id. A
    // controller with no area, or one that isn't in the list, reads as undefined.
    const area = areas.find(({ id }) => id === binding?.areaId)
    return binding ? { name: binding.name, area: area?.name } : null
  },
  isRead: isSettingsRead,
  async open(app, ask) {
    const { account, controllers, toasts } = app
    await readController(app)
    if (!controllers.getState().find(controllerId)) return null
    // Kept outside source, which runs at each draw, so the trackers last as long as the editor.
    // Settings and groups are tracked apart.
    const requests = {
      settings: createIdempotentRequestTracker(),
      groups: createIdempotentRequestTracker(),
    }
    /** As the screen has it each time it's drawn. */
    function source() {
      const { accountId, areas } = account.getState()
      const controller = controllers.getState().find(controllerId)
      if (!controller) throw new Error('no controller')
      return createCloudSource({
        ...{ accountId, areas, controller, requests, t: tx, yardId },
        controllers: controllers.getState(),
        role: 'owner',
        notify: toasts.getState().notify,
        // Failures reported this way are dropped, while notices go to the phone's toasts.
        reportError() {},
      })
    }
    return editFields(ask, () => sharedControllerBasics(source()))
  },
}

const installerCard: Subject = {
  roles: { anna: 'installer', bert: 'installer' },
  values: {
    name: 'text',
    email: ['Anna@example.com', 'bert@example.com', 'ines@example.com'],
    regions: ['Shanghai', 'Shanghai, Suzhou', 'Suzhou，Wuxi'],
    logoUrl: [null, 'https://example.com/leaf.png', 'https://example.com/sun.png'],
  },
  // Looks only at the first organization, whoever it belongs to. The stored regions are a list and
  // the field is a text, so Shanghai and Suzhou read as "Shanghai、Suzhou".
  read: ({ organizations: [organization] }) =>
    organization
      ? {
          name: organization.row.name,
          email: organization.row.service_email,
          regions: organization.row.service_regions.join('、'),
          logoUrl: organization.row.logo_url,
        }
      : null,
  isRead: (url) => url.includes('get_installer_organization_v1'),
  async open({ account, client }, ask) {
    await account.getState().refresh()
    // The organization is looked up at each run, so the comparison uses what the account holds by
    // then.
    return editFields(ask, () => {
      const { installerOrganization: organization } = account.getState()
      if (!organization) throw new Error('no organisation')
      return sharedInstallerCard({ organization, account: account.getState(), client: () => client })
    })
  },
}

const effect: Subject = {
  values: { name: 'text', speed: [5, 20, 40, 60, 90] },
  prepare: async (app) => {
    const editor = openEffect(app, async () => null)
    editor.begin('doodle', 12)
    const begun = editor.store.getState().content as StripDoodleDesign
    const [first, ...rest] = begun.canvas
    // Colours and fills only the first item of the canvas and keeps the rest. With an empty canvas
    // the design is saved as it was begun.
    if (first) editor.edit({ ...begun, canvas: [{ ...first, rgb: [223, 96, 75], role: 'fill' }, ...rest] })
    await editor.save('Pond')
  },
  read({ effects: [stored] }) {
    // The cast fits because prepare makes a doodle, the kind of design whose speed is read here.
    return stored ? { name: stored.name, speed: (stored.content as StripDoodleDesign).speed } : null
  },
  async prepareDeletion({ hub }) {
    const { stripCloud } = hub.getState()
    // Nothing aborts this signal, as a deletion isn't tied to a visit that could end.
    const { signal } = new AbortController()
    const [effect] = await stripCloud.listEffects(signal)
    const requests = createEffectRequests(createRequestId)
    return deletionOf(effect, (seen) => requests.remove(stripCloud, seen, signal))
  },
  async open(app, ask) {
    // A list that can't be read counts as an empty one, so the effect is then unknown on this
    // phone and open gives null.
    const [stored] = await app.hub
      .getState()
      .stripCloud.listEffects(new AbortController().signal, { refresh: true })
      .catch(() => [])
    if (!stored) return null
    let failure: unknown = null
    const visit = new AbortController()
    // The editor hands its failures to a callback, so they are kept here for save to throw.
    const keepFailure = (error: unknown) => {
      failure = error
    }
    const editor = openEffect(app, ask, stored.id, keepFailure, visit)
    // Has to be finished before the content is looked at. Without content there is nothing to
    // edit, and the result is null.
    await editor.open()
    const { getState } = editor.store
    if (!getState().content) return null
    return {
      staysOpen: true,
      // Aborts the signal that the editor's host passes on with the cloud.
      leave: () => visit.abort(),
      form: () => ({ name: getState().name, speed: (getState().content as StripDoodleDesign).speed }),
      change(field, value) {
        // Every field but the name is taken for the speed, which replaces that part of the design
        // and keeps the rest.
        if (field === 'name') editor.rename(String(value))
        else editor.edit({ ...(getState().content as StripDoodleDesign), speed: Number(value) })
      },
      async save() {
        // Cleared first, or the failure of an earlier save would be thrown again after one that
        // worked.
        failure = null
        // Whether something was saved shows in the record: a save that took effect leaves another
        // one in the store.
        const before = getState().record
        await editor.save()
        if (failure) throw failure
        return getState().record !== before
      },
    }
  },
}

/**
 * Serves both a stored effect, with its id, and the new one that prepare begins without an id. The
 * defaults belong to the second case: a failure handler that does nothing and a signal that nobody
 * aborts.
 */
function openEffect(
  { account, hub }: App,
  ask: Ask,
  effectId?: string,
  onFailure = (_: unknown) => {},
  { signal } = new AbortController(),
) {
  return createEffectEditor({
    effectId,
    name: 'New',
    createId: createRequestId,
    // Built at each call, so the editor gets the hub's state of that moment, while the signal
    // stays the same for the whole visit.
    host: () => ({
      account,
      cloud: { devices: hub.getState(), signal, canEdit: true, queryCommand: async () => undefined },
      application: {
        local: { ready: false, capabilities: null },
        // Applying is ruled out, so the editor works only on the stored effect.
        canApply: () => false,
        apply: async () => {},
      },
      deviceTools: false,
      // A matter with words for this side is taken for the name, one without for the design, of
      // which only the speed can be changed here.
      askAboutBoth: (matters) => ask(matters.map(({ mine }) => (mine ? 'name' : 'speed'))),
      onSaved() {},
      onApplied() {},
      onQueried() {},
      onFailure,
    }),
  })
}

/**
 * The first of the seeded lamps. Its id is also the key under which read finds the stored
 * lighting.
 */
const lampTarget = { kind: 'child', childDeviceId: lampIds[0] } as const

const lighting: Subject = {
  values: { brightness: [10, 30, 50, 70, 90], speed: [10, 40, 80], look: [3000, 4000, 5000] },
  async prepare(app) {
    await readController(app)
    // whiteLight is declared further down, which works because this runs only after the whole
    // module has been loaded.
    await app.controllers.getState().saveLighting(controllerId, lampTarget, whiteLight, 0)
  },
  read({ controllers }) {
    const settings = controllers[controllerId]?.lighting[lampTarget.childDeviceId]?.settings
    return settings ? lightingFields(settings) : null
  },
  async open(app, ask) {
    await readController(app)
    const { controllers } = app
    const memory = createLightingMemory({
      controllerId,
      target: lampTarget,
      defaults: whiteLight,
      calls: controllers.getState,
      // A matter with words for this side goes by its title in lower case, so "Speed" is asked as
      // speed. One without words is the look.
      askAboutBoth: (matters) => ask(matters.map(({ title, mine }) => (mine ? title.toLowerCase() : 'look'))),
    })
    await memory.load()
    if (memory.getState().status !== 'ready') return null
    /** As the controls begin anew with each other lighting that takes over. */
    let draft = { takeovers: 0, settings: memory.getState().memory.settings }
    // Drops the draft once the number of takeovers has moved on. With 0 in the draft and 1 in the
    // memory, the known settings replace it; with equal numbers, changes that aren't saved yet
    // stay.
    function newest() {
      const { takeovers, memory: known } = memory.getState()
      if (takeovers !== draft.takeovers) draft = { takeovers, settings: known.settings }
      return draft.settings
    }
    return {
      staysOpen: true,
      form: () => lightingFields(newest()),
      change(field, value) {
        const name = field === 'look' ? 'kelvin' : field
        // Calling newest also brings the draft's number of takeovers up to date. With an old
        // number, the next read would take this change for outdated and drop it.
        const settings = { ...newest(), [name]: value } as ControllerPreviewSettings
        memory.edit()
        draft = { ...draft, settings }
      },
      save: async () => (await memory.save(newest())) !== null,
    }
  },
}

const whiteLight: ControllerPreviewSettings = { mode: 'cct', brightness: 55, speed: 60, kelvin: 3500 }

/**
 * In white mode the look is the colour temperature, a number; in other modes it is the colours.
 */
const lightingFields = (settings: ControllerPreviewSettings): Fields => ({
  brightness: settings.brightness,
  speed: settings.speed,
  look: settings.mode === 'cct' ? settings.kelvin : settings.colors,
})

/**
 * Hours of the two transitions. The latest first hour, 19, lies before the earliest second, 21, so
 * no mix turns their order round. The 16 and 20 that prepareSchedule sets aren't among them, so
 * any of these hours is a real change.
 */
const scheduleValues = { name: 'text', first: [17, 18, 19], second: [21, 22, 23] } as const

const prepareScheduleDeletion = async ({ controllerSchedules, garden, gardenSchedules }: App) => {
  // Serves both kinds of schedule: the first one of the controllers is taken, and only where there
  // is none, the first one in the garden.
  const [stored = garden.getState().activeYard.schedules[0]] = controllerSchedules.getState().schedules
  return deletionOf(stored, gardenSchedules.remove)
}

async function prepareSchedule(app: App, target: ScheduleTargetSeed | null) {
  if (!target) throw new Error('no device')
  // Opened with a target instead of a schedule id, which begins a new schedule. Nobody else edits
  // it yet, so a question would just get null.
  const editor = await openSchedule(app, async () => null, { target })
  editor.change('first', 16)
  editor.change('second', 20)
  await editor.save()
}

const controllerSchedule: Subject = {
  values: scheduleValues,
  async prepare(app) {
    await readController(app)
    const controller = app.controllers.getState().find(controllerId)
    await prepareSchedule(app, controller && controllerScheduleSeed(controller))
  },
  read({ controllers }) {
    const stored = controllers[controllerId]?.schedules[0]
    if (!stored) return null
    // Takes the hours by position, so the first transition is the field first and the next one
    // second.
    const [first, second] = stored.transitions.map(({ time }) => time.hour)
    return { name: stored.name, first, second }
  },
  prepareDeletion: prepareScheduleDeletion,
  async open(app, ask) {
    await readController(app)
    const { refresh } = app.controllerSchedules.getState()
    // When the refresh fails, the editor goes by whatever schedules the store holds, and gives
    // null where it has none.
    await refresh(controllerId).catch(() => {})
    const [stored] = app.controllerSchedules.getState().schedules
    return stored ? openSchedule(app, ask, { scheduleId: stored.id }) : null
  },
}

const stripSchedule: Subject = {
  values: scheduleValues,
  async prepare(app) {
    const strip = app.hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === patio)
    await prepareSchedule(app, strip ? lightDetailScheduleSeed(strip) : null)
  },
  read({ stripSchedules }) {
    const stored = stripSchedules[patio]?.schedules[0]
    if (!stored) return null
    // A time without an hour reads as null, as it does in the editor's form when the time isn't a
    // clock time.
    const [first, second] = stored.transitions.map(({ time }) => ('hour' in time ? time.hour : null))
    return { name: stored.name, first, second }
  },
  prepareDeletion: prepareScheduleDeletion,
  async open(app, ask) {
    const strip = app.hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === patio)
    if (!strip) return null
    const [stored] = await app.hub
      .getState()
      .listCloudLightSchedules(strip.id)
      .catch(() => [])
    if (!stored) return null
    // The schedule read from the cloud is put into the garden's store first, because the editor is
    // opened with nothing but its id.
    await app.garden.getState().saveSchedule(stored)
    return openSchedule(app, ask, { scheduleId: stored.id })
  },
}

async function openSchedule(app: App, ask: Ask, request: EditorRequest): Promise<Editor> {
  const { account, garden, hub, controllers, controllerSchedules, gardenSchedules, toasts } = app
  // The editor tells how a save went only through its callbacks. They set these two variables, and
  // save below turns them into a result or an error.
  let hasLeft = false
  let failure: unknown = null
  const store = createScheduleEditor({
    ...{ account, garden, hub, controllers, controllerSchedules, schedules: gardenSchedules },
    request,
    notify: toasts.getState().notify,
    reportError(error) {
      failure = error
    },
    showDialog() {},
    // Leads each matter back to a field. The title "Name" is the name, words of this side with
    // "off" in them mean the second transition, and all else the first: "Turn off at 21:00" gives
    // second.
    askAboutBoth: (matters) =>
      ask(
        matters.map(({ title, mine }) =>
          title === 'Name' ? 'name' : /\boff\b/i.test(mine) ? 'second' : 'first',
        ),
      ),
    leave() {
      hasLeft = true
    },
  })
  // Ends the editor from outside, when the person leaves. The leave among the callbacks above goes
  // the other way: the editor calls it when it closes itself.
  const leave = store.start()
  const { getState } = store
  // Nothing can be saved before the strip's calendar is read.
  await new Promise((resolve) => setTimeout(resolve, 1_000))
  const placeOf = (field: string) => (field === 'first' ? 0 : 1)
  // Null for a transition that is missing and for one whose time isn't a clock time.
  const hourOf = (place: number) => {
    const time = getState().draft?.actions[place]?.time
    return time?.kind === 'clock' ? time.hour : null
  }
  return {
    staysOpen: false,
    leave,
    form: () => ({ name: getState().draft?.name, first: hourOf(0), second: hourOf(1) }),
    change(field, value) {
      if (field === 'name') return getState().rename(String(value))
      getState().openTime(placeOf(field))
      // Read only after openTime, which sets it. If no time was opened, the change is dropped
      // without a word. Otherwise the hour is set on the full hour and committed, since form reads
      // the draft and not what is being edited.
      const { editing } = getState()
      if (!editing) return
      getState().editAction({ ...editing.action, time: { kind: 'clock', hour: Number(value), minute: 0 } })
      getState().commitAction()
    },
    async save() {
      failure = null
      await getState().save()
      if (failure) throw failure
      // A save that worked makes the editor leave, so an editor still open without a failure gives
      // false.
      return hasLeft
    },
  }
}

/**
 * The subjects aren't exported one by one, so a new one can be used from outside only after it's
 * listed here.
 */
export const subjects = {
  scene,
  'strip group': stripGroup,
  'lamp group': lampGroup,
  garden: profile,
  strip: stripSettings,
  'light controller': controllerSettings,
  'installer card': installerCard,
  effect,
  lighting,
  'strip schedule': stripSchedule,
  'controller schedule': controllerSchedule,
}
