/*
 * Answers questions about a yard's controllers and lamps: what is bound there, and what could be
 * added. The role is checked once for all actions, before any device is looked up. A list gives
 * bound devices page by page, each with what it can do and what it last reported, while the
 * lookups and the discovery give short candidates that are not yet tied to a yard.
 */
import {
  controllerOutputIds,
  parseControllerInventoryPage,
  parseControllerQueryRequest,
} from '../../../src/domain'
import { type Call, enterYard, type Operation } from '../call'
import {
  type BoundDevice,
  controllerOf,
  type Device,
  devicesOf,
  findController,
  findThing,
  isOnline,
} from '../devices/devices'
import { coldestKelvin, warmestKelvin } from '../devices/strip-controls'
import { pageOf } from './device-inventory'

export const controllerQueries: Operation = (body, call) => {
  const query = parseControllerQueryRequest(body)
  // Whoever looks for new devices is about to add them.
  enterYard(call, query.yardId, query.action === 'list' ? 'guest' : 'owner')
  switch (query.action) {
    case 'list': {
      // Light strips are left out before the page is cut, so a page is not shortened by devices
      // that don't belong here.
      const devices = devicesOf(call.world, query.yardId).filter(({ kind }) => kind !== 'light-strip')
      const { items, nextCursor } = pageOf(devices, query.cursor, 50)
      const page = { items: items.map((device) => inventoryItem(call, device)), nextCursor }
      return parseControllerInventoryPage(page, query.yardId)
    }
    case 'lookup':
      return candidate(findThing(call, ({ thingId }) => thingId === query.thingId))
    case 'lookupBySerialNumber': {
      const { serialNumber } = query
      // The kind is compared as well, so a lamp with the same serial number does not match.
      const isWanted = (device: Device) =>
        device.kind === 'multi-channel-controller' && device.serialNumber === serialNumber
      return { ...candidate(findThing(call, isWanted)), serialNumber }
    }
    case 'discover': {
      const { thingId } = findController(call, query.yardId, query.controllerId)
      // Lamps wired to this controller that have no binding yet. One that is bound, to whatever
      // yard, is no longer offered.
      const lamps = call.world.devices.filter(
        ({ controllerThingId, binding }) => controllerThingId === thingId && !binding,
      )
      return { items: lamps.map(candidate) }
    }
  }
}

const candidate = ({ thingId, kind, productName }: Device) => ({ thingId, kind, name: productName })

/**
 * A device without a controller above it gets null as its parent. Online is asked of the device at
 * the time of the call, while the reported values may be older and carry their own time.
 */
function inventoryItem(call: Call, device: BoundDevice) {
  const { binding, kind } = device
  return {
    deviceId: binding.deviceId,
    yardId: binding.yardId,
    name: binding.name,
    areaId: binding.areaId,
    homeVisible: binding.isVisible,
    kind,
    parentDeviceId: controllerOf(call, device)?.binding.deviceId ?? null,
    online: isOnline(call, device) ? 'online' : 'offline',
    topology: kind === 'multi-channel-controller' ? 'root' : 'bound',
    warning: null,
    control: controlOf(device),
    reported: reportOf(device),
  }
}

/**
 * What can be operated follows from the kind alone. A controller has its master and outputs but no
 * light of its own; each other kind has brightness, temperature and preview, and only rgbtw-light
 * has color and effects. Warm light has the lower kelvin value, so the warmest end is the minimum.
 */
function controlOf({ kind }: BoundDevice) {
  const isController = kind === 'multi-channel-controller'
  const hasColor = kind === 'rgbtw-light'
  return {
    power: true,
    master: isController,
    outputs: isController ? { '1': true, '2': true, '3': true } : {},
    brightness: !isController,
    color: hasColor,
    temperature: isController ? null : { minimumKelvin: warmestKelvin, maximumKelvin: coldestKelvin },
    preview: !isController,
    effect: hasColor,
    stopEffect: hasColor,
  }
}

/**
 * Either the outputs or the light are filled: a controller has a null light, and a lamp an empty
 * list of outputs.
 */
function reportOf(device: BoundDevice) {
  const { stateVersion, observedAt } = device
  // The device keeps one time of observation for its whole state, so each value is given that same
  // time.
  const reported = <Value>(value: Value) => ({ value, observedAt })
  if (device.kind === 'multi-channel-controller') {
    const { state } = device
    const outputs = controllerOutputIds.map((outputId) => ({ outputId, on: reported(state[outputId]) }))
    return { stateVersion, outputs, light: null }
  }

  const { on, level, hue, saturation, mireds, colorMode } = device.state
  const hasColor = device.kind === 'rgbtw-light'
  // A lamp without color still has hue and saturation in its state. They are given as never
  // observed, so that nobody takes them for a real color.
  const unknown = { value: null, observedAt: null }
  const light = {
    on: reported(on),
    level: reported(level),
    hue: hasColor ? reported(hue) : unknown,
    saturation: hasColor ? reported(saturation) : unknown,
    temperatureMireds: reported(mireds),
    colorMode: reported(colorMode),
    effect: null,
  }
  return { stateVersion, outputs: [], light }
}
