// What a controller command acts on, and whose lighting is saved.

import { asRevision, asUuid, oneOf, variantOf } from './fields'
import { controllerOutputIds } from './products'

const output = { outputId: oneOf(...controllerOutputIds) }
const child = { childDeviceId: asUuid }
const group = { groupId: asUuid }

export const asControllerTarget = variantOf('kind', {
  'controller-outputs': {},
  output,
  child,
  group: {
    ...group,
    /** The group's own, as the sender last read it. */
    expectedRevision: asRevision,
  },
})
export type ControllerTarget = ReturnType<typeof asControllerTarget>
export type ControllerCommandTarget = Exclude<ControllerTarget, { kind: 'controller-outputs' }>

export const parseControllerLightingTarget = variantOf('kind', { child, group })
export type ControllerLightingTarget = ReturnType<typeof parseControllerLightingTarget>
