/*
 * Covers how a controller is recognised by its advertised name and how its Bluetooth address is
 * dug out of the other advertised data. The first group goes from single names to a choice among
 * several and to names inside raw bytes. The second tries each place an address can stand in, then
 * the texts shown to the user. Both groups build raw records with the same small helpers.
 */
import { describe, expect, test } from 'vitest'
import {
  type AdvertisedData,
  advertisedMacAddress,
  deviceDisplayName,
  displayAddressFromAdvertisement,
  localNameFromRawAdvertisement,
  parseAdvertisedName,
  preferredDisplayAddress,
  selectAdvertisedDevice,
} from './advertised-identity'

/**
 * Each address test fills in one field of this, so an address it finds can have come from that
 * field alone.
 */
const nothing: AdvertisedData = {
  manufacturerData: null,
  serviceData: new Map(),
  serviceUuids: [],
  rawScanRecord: null,
}
/**
 * The first byte is even, as an odd one would mark a group address.
 */
const mac = [0x02, 0x11, 0x22, 0x33, 0x44, 0x55]
const macText = '02:11:22:33:44:55'
const ascii = (text: string) => [...text].map((character) => character.charCodeAt(0))
/**
 * The length counts the type byte too, hence the + 1: six bytes of data give a length of 7 and
 * take up eight bytes.
 */
const structure = (type: number, data: number[]) => [data.length + 1, type, ...data]

describe('names', () => {
  test('tells model, sites and firmware', () => {
    expect(parseAdvertisedName(' rq164tn-01.02\0\0')).toEqual({
      model: 'RQ164TN',
      channelCount: 4,
      firmwareVersion: '01.02',
      advertisedName: 'RQ164TN-01.02',
    })
    // A name without firmware gives an empty text, which lets selectAdvertisedDevice prefer a
    // later name that has one.
    expect(parseAdvertisedName('RQ168TN')).toMatchObject({ channelCount: 8, firmwareVersion: '' })
  })

  // RQ163TN and "my RQ164TN" fit the pattern but are no known models. The other texts fail the
  // pattern itself, which wants two digits on each side of the dot and nothing after them.
  test.each([null, '', '\0', 'RQ163TN', 'RQ164TN-1.2', 'RQ164TN-', 'RQ164TN-01.02x', 'my RQ164TN'])(
    '%j is no controller',
    (name) => expect(parseAdvertisedName(name)).toBeNull(),
  )

  // A later name may add the firmware only if its model is that of the first controller found. A
  // first name that already tells the firmware wins.
  test.each([
    { names: [null, 'RQ162TN', 'RQ162TN-01.02'], selected: 'RQ162TN-01.02' },
    { names: ['RQ162TN', 'RQ164TN-01.02'], selected: 'RQ162TN' },
    { names: ['RQ162TN-01.01', 'RQ162TN-01.02'], selected: 'RQ162TN-01.01' },
    { names: ['Lamp', null], selected: undefined },
  ])('of $names it takes $selected', ({ names, selected }) => {
    expect(selectAdvertisedDevice(...names)?.advertisedName).toBe(selected)
  })

  // A complete name ends the search at once, even an empty one, so the earlier "RQ" is not used
  // then. An empty shortened name leaves the one before it standing. A length of 0, or one that
  // reaches past the end, stops the reading.
  test.each([
    {
      about: 'a complete name',
      record: [...structure(8, ascii('RQ')), ...structure(9, ascii('RQ161TN\0'))],
      name: 'RQ161TN',
    },
    {
      about: 'the last shortened name',
      record: [...structure(8, ascii('A')), ...structure(8, ascii('B')), ...structure(8, [0])],
      name: 'B',
    },
    {
      about: 'an empty complete name',
      record: [...structure(8, ascii('RQ')), ...structure(9, [0])],
      name: null,
    },
    { about: 'what stands behind the end', record: [0, ...structure(9, ascii('RQ161TN'))], name: null },
    { about: 'a structure cut short', record: structure(9, ascii('RQ161TN')).slice(0, -1), name: null },
  ])('reads $about from the raw advertisement', ({ record, name }) => {
    expect(localNameFromRawAdvertisement(Uint8Array.from(record))).toBe(name)
  })
})

describe('addresses', () => {
  // An address written as text is tried first, then the six bytes behind the first two, then the
  // last six. Six bytes alone fall to the last way, as only four are left behind the first two.
  test.each([
    { payload: mac, address: macText },
    { payload: [0x55, 0x66, ...mac, 9, 9], address: macText },
    // Behind the company id stands a group address here.
    { payload: [0, 0, 1, 0, ...mac], address: macText },
    { payload: ascii('id ab:cd:ef:01:23:45!'), address: 'AB:CD:EF:01:23:45' },
    { payload: [0, 0, 0, 0, 0, 0], address: null },
    { payload: mac.slice(1), address: null },
    { payload: [], address: null },
  ])('manufacturer data $payload gives $address', ({ payload, address }) => {
    expect(advertisedMacAddress({ ...nothing, manufacturerData: Uint8Array.from(payload) })).toBe(address)
  })

  test('looks into service data, service UUIDs and the raw advertisement', () => {
    // The single byte under 180f is too short for an address, so the search has to go on to the
    // next entry.
    const serviceData = new Map([
      ['180f', Uint8Array.of(1)],
      ['180a', Uint8Array.from(mac)],
    ])
    expect(advertisedMacAddress({ ...nothing, serviceData })).toBe(macText)

    // The parts stand last first: 4455, then 2233 from the long form, then 0211 once trimmed. The
    // six-digit entry is skipped, and 180f comes after the three parts that count.
    const serviceUuids = ['4455', 'ffe0aa', '00002233-0000-1000-8000-00805f9b34fb', ' 0211 ', '180f']
    expect(advertisedMacAddress({ ...nothing, serviceUuids })).toBe(macText)
    // Without the fourth entry only two parts are left, too few for an address.
    expect(advertisedMacAddress({ ...nothing, serviceUuids: serviceUuids.slice(0, 3) })).toBeNull()
  })

  test.each([
    [0xff, 0],
    [0x16, 2],
    [0x20, 4],
    [0x21, 16],
  ])('a raw structure of type %i has the address behind %i bytes', (type, offset) => {
    const unrelated = structure(1, mac)
    // The filler takes the place of the UUID that precedes the payload in service data.
    const record = [...unrelated, ...structure(type, [...Array(offset).fill(0x0f), ...mac])]
    expect(advertisedMacAddress({ ...nothing, rawScanRecord: Uint8Array.from(record) })).toBe(macText)
  })

  test('shows what the phone gives in place of an address', () => {
    const shown = (peripheralId: string) => displayAddressFromAdvertisement({ ...nothing, peripheralId })
    expect(shown('021122334455')).toBe(macText)
    expect(shown(' 0c5e-ab ')).toBe('0C5E-AB')
    // A readable hardware address wins, then a readable peripheral id, then the hardware text as
    // it stands. The bare id comes last and keeps its case.
    expect(preferredDisplayAddress('0c5e-ab', '02:11:22:33:44:55')).toBe(macText)
    expect(preferredDisplayAddress('021122334455', 'odd')).toBe(macText)
    expect(preferredDisplayAddress('0c5e-ab', 'odd')).toBe('odd')
    expect(preferredDisplayAddress('0c5e-ab', null)).toBe('0c5e-ab')
  })

  test('names a controller after its user, its address or its model', () => {
    expect(deviceDisplayName('RQ164TN', macText, ' Roses ')).toBe('Roses')
    // The blank name is passed over. The last three bytes, 00 01 00, make 256, filled up to six
    // digits.
    expect(deviceDisplayName('RQ164TN', '02:00:00:00:01:00', ' ')).toBe('RQ164TN-000256')
    // 0xffffff is 16,777,215.
    expect(deviceDisplayName('RQ164TN', '02:00:00:FF:FF:FF')).toBe('RQ164TN-777215')
    // An id that is no address gives no number, so the model stands alone.
    expect(deviceDisplayName('RQ164TN', '0C5E-AB')).toBe('RQ164TN')
  })
})
