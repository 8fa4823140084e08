// The lights' protocol has no messages for DIY layer programs yet. Once their maker defines them, a
// `DiyProgramTransport` can speak them and this file goes.

export const LIGHT_DIY_PROGRAM_V1_PROTOCOL = {
  status: 'external-firmware-spec-required',
  wireOpcodesAvailable: false,
  reason: 'Awaiting the versioned firmware opcode/KLV, limits, error codes and golden fixtures.',
} as const

export class LightDiyProtocolUnavailableError extends Error {
  override readonly name = 'LightDiyProtocolUnavailableError'

  constructor() {
    super(LIGHT_DIY_PROGRAM_V1_PROTOCOL.reason)
  }
}

export function assertLightDiyProgramProtocolAvailable(): never {
  throw new LightDiyProtocolUnavailableError()
}
