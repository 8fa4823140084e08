// The saved lighting of a child lamp or a lamp group: reading, trying out and saving it.

import { asCount, checked, ifPresent, requestIdentity, variantOf } from './fields'
import { asPreviewSettings } from './preview'
import { parseControllerLightingTarget } from './targets'

const identity = { ...requestIdentity, target: parseControllerLightingTarget }

const change = {
  ...identity,
  settings: asPreviewSettings,
  /** The group's own revision, present exactly when the target is a group. */
  groupRevision: ifPresent(asCount),
}

const asLightingRequest = variantOf('operation', {
  'lighting-read': identity,
  'lighting-preview': change,
  'lighting-save': {
    ...change,
    /** That of the saved lighting, 0 when the sender knows none. */
    expectedRevision: asCount,
  },
})
export type ControllerLightingRequest = ReturnType<typeof asLightingRequest>

export const parseControllerLightingRequest = checked(
  asLightingRequest,
  (request) =>
    request.operation === 'lighting-read' ||
    (request.groupRevision !== undefined) === (request.target.kind === 'group'),
)
