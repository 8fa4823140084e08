// Little-endian fields of the devices' answers.

export const uint16 = (value: number): number[] => [value & 0xff, (value >> 8) & 0xff]

export const uint32 = (value: number): number[] => [...uint16(value & 0xffff), ...uint16(value >>> 16)]
