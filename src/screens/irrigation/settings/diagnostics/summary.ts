// What support may know of a controller: nothing that names it, and no secrets.

import { redactDiagnosticData } from '../../../../ble'
import type { LocalDevice } from '../../../../domain'
import { tx } from '../../../../i18n'
import type { TidroSessionSnapshot } from '../../../../irrigation'
import { trueNow } from '../../../../platform/clock'

/** As JSON. */
export function buildDiagnosticSummary(
  device: LocalDevice,
  snapshot: TidroSessionSnapshot | null,
  now = trueNow(),
): string {
  const summary = {
    generatedAt: new Date(now).toISOString(),
    model: device.model,
    driverId: device.driverId,
    identityQuality: device.identityQuality,
    hardwareIdentityAvailable: Boolean(device.hardwareId),
    connectionState: snapshot?.state ?? 'not-created',
    connectionError: snapshot?.error ?? null,
    bleLocatorSummary: locatorSummary(snapshot),
    firmwareVersion: snapshot?.firmwareVersion || null,
    protocolCapabilities: snapshot?.protocolCapabilities ?? null,
    confirmedSettingFields: snapshot?.settings?.confirmedFields ?? [],
    runtimeCapturedAt: snapshot?.runtime?.capturedAt ?? null,
  }
  return JSON.stringify(redactDiagnosticData(summary), null, 2)
}

/** The end of the Bluetooth id: enough to tell two controllers apart, too little to find one. */
export function locatorSummary(snapshot: TidroSessionSnapshot | null): string {
  if (!snapshot?.peripheralId) return tx('tidro.diag.locatorOffline')
  const suffix = snapshot.peripheralId
    .replace(/[^a-z\d]/gi, '')
    .slice(-4)
    .toUpperCase()
  return suffix ? tx('tidro.diag.locatorTail', { suffix }) : tx('tidro.diag.locatorAssigned')
}
