// The edge functions. All of them answer in one envelope.

import { ControllerContractError } from '../../src/domain'
import { signedInAccount } from './auth'
import type { Operation } from './call'
import { deleteAccount } from './edge-functions/account-delete'
import { controllerCommands } from './edge-functions/controller-commands'
import { controllerGroups } from './edge-functions/controller-groups'
import { controllerOnboarding } from './edge-functions/controller-onboarding'
import { controllerQueries } from './edge-functions/controller-queries'
import { controllerSchedules } from './edge-functions/controller-schedules'
import { deviceDetail, deviceList } from './edge-functions/device-inventory'
import { deviceSettings } from './edge-functions/device-settings'
import { activateInstaller } from './edge-functions/installer-account'
import { lightCommands } from './edge-functions/light-commands'
import { lightEffects } from './edge-functions/light-effects'
import { lightGroups } from './edge-functions/light-groups'
import { bindLight, lookUpLight } from './edge-functions/light-onboarding'
import { lightSchedules } from './edge-functions/light-schedules'
import { memberDirectory } from './edge-functions/member-directory'
import { ownershipHandover } from './edge-functions/ownership-handover'
import { scenes } from './edge-functions/scenes'
import type { Service } from './http'
import { Refusal } from './refusal'

/**
 * The whole path has to equal a key, version suffix included, so functionsService can reach an
 * operation only through its entry here.
 */
const edgeFunctions: Record<string, Operation> = {
  'account-delete-v1': deleteAccount,
  'app-scenes-v1': scenes,
  'controller-command-v1': controllerCommands,
  'controller-groups-v1': controllerGroups,
  'controller-onboarding-v1': controllerOnboarding,
  'controller-query-v1': controllerQueries,
  'controller-schedule-v1': controllerSchedules,
  'device-detail-v1': deviceDetail,
  'device-list-v1': deviceList,
  'device-settings-v1': deviceSettings,
  'installer-account-v1': activateInstaller,
  'light-command-v1': lightCommands,
  'light-device-bind-v1': bindLight,
  'light-device-lookup-v1': lookUpLight,
  'light-effects-v1': lightEffects,
  'light-groups-v1': lightGroups,
  'light-schedule-v1': lightSchedules,
  'member-directory-v1': memberDirectory,
  'ownership-handover-v1': ownershipHandover,
}

/**
 * Lookup, sign-in and operation run in that order, so an unknown name is answered with 404 before
 * the account is looked at.
 */
export const functionsService: Service = {
  answer(request, backend) {
    // Object.hasOwn keeps inherited names out: the path "toString" would otherwise find a function
    // on Object.prototype and pass the check below.
    const run = Object.hasOwn(edgeFunctions, request.path) ? edgeFunctions[request.path] : undefined
    if (!run) throw new Refusal(404, 'not_found', 'No such function')
    // Stands outside the try, so whatever signedInAccount throws goes on unchanged.
    const { account } = signedInAccount(request, backend)
    try {
      // The spread copies only the outer object, so the operation works on the same world and its
      // changes last. An operation that returns nothing gives null, because JSON.stringify would
      // drop an undefined data from the envelope.
      const data = run(request.body, { ...backend, account }) ?? null
      return { status: 200, json: { ok: true, data, requestId: request.body.requestId } }
    } catch (error) {
      // A contract error keeps its own code and becomes a 400; refusals and unexpected errors pass
      // through as they are.
      throw error instanceof ControllerContractError ? new Refusal(400, error.code, error.message) : error
    }
  },

  // The status alone decides retryable: 503 gives true, 404 gives false. The request's id is sent
  // back here as well, so a refusal can be matched to its request.
  refuse: ({ status, code, message }, { body }) => ({
    status,
    json: { ok: false, error: { code, message, retryable: status >= 500 }, requestId: body.requestId },
  }),
}
