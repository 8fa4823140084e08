// The database service: tables, and procedures under `rpc/`. Its errors carry the codes of the database.

import { signedInAccount } from './auth'
import type { Operation } from './call'
import type { Service } from './http'
import { accountProcedures } from './procedures/account'
import { areaProcedures } from './procedures/areas'
import { deviceHealthProcedures } from './procedures/device-health'
import { installerProcedures } from './procedures/installer'
import { memberProcedures } from './procedures/members'
import { yardProcedures } from './procedures/yards'
import { Refusal } from './refusal'
import { answerTable, chooseColumns } from './tables'

/** Each gives its rows, or nothing. */
const procedures: Record<string, Operation> = {
  ...accountProcedures,
  ...areaProcedures,
  ...deviceHealthProcedures,
  ...installerProcedures,
  ...memberProcedures,
  ...yardProcedures,
}

export const restService: Service = {
  answer(request, backend) {
    // The account is worked out before the path is looked at, so tables and procedures get the
    // same kind of call.
    const call = { ...backend, account: signedInAccount(request, backend).account }
    const [kind, name = ''] = request.path.split('/')
    if (kind !== 'rpc') return answerTable(request, call)

    // A plain lookup would also find inherited names such as "toString" and call them as
    // procedures.
    const procedure = Object.hasOwn(procedures, name) ? procedures[name] : undefined
    if (!procedure) throw new Refusal(404, 'not_found', `Could not find the function "${name}"`)
    const rows = procedure(request.body, call)
    // A procedure without rows to give is answered with 204 and no body. An empty list is still an
    // array and goes out as 200 with [].
    if (!Array.isArray(rows)) return { status: 204 }
    return { status: 200, json: chooseColumns(rows, request.query.get('select')) }
  },

  refuse({ status, code, message }) {
    // A listed status swaps in the database's code, and 404 also changes the status: it leaves as
    // 500 with P0002. A status that isn't listed, such as 503, keeps its own code.
    const failure = databaseFailures[status]
    const json = { code: failure?.code ?? code, message, details: null, hint: null }
    return { status: failure?.status ?? status, json }
  },
}

const databaseFailures: Record<number, { code: string; status?: number }> = {
  400: { code: '22023' },
  401: { code: 'PGRST303' },
  403: { code: '42501' },
  404: { code: 'P0002', status: 500 },
  409: { code: '23505' },
}
