/*
 * Writes a new PIN, then asks for it back. A different PIN ends in a failure before anything is
 * remembered or published, while a missing answer still counts as success.
 */
import { isTidroPin, parseDevicePassword } from '../../protocol'
import { supportAfterFailure } from '../command-failures'
import type { TidroConnection } from '../connection'
import { hardwareIdOrNull } from '../hardware-identity'
import type { LegacyPinAuthenticator } from '../pin-authenticator'

export async function updatePassword(
  connection: TidroConnection,
  pin: string,
  authenticator: Pick<LegacyPinAuthenticator, 'remember'>,
): Promise<void> {
  if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
  const { commands, feed } = connection
  await connection.run(commands.setPassword(pin))
  connection.learn({ passwordReadback: await readBack(connection, pin) })

  const { hardwareId, quality } = feed.snapshot.identity
  // The PIN is remembered only under a proven hardware id. Otherwise it is set all the same, with
  // `credentialPersisted` false.
  const alias = quality === 'authoritative' ? hardwareIdOrNull(hardwareId) : null
  if (alias) await authenticator.remember(alias, pin)
  connection.publish({ passwordConfigured: true })
  feed.observe({
    category: 'password',
    quality: 'acknowledged',
    configured: true,
    credentialPersisted: alias !== null,
  })
}

/** Whether the firmware tells its PIN. Another PIN than the written one is a failure. */
async function readBack(connection: TidroConnection, written: string): Promise<boolean | null> {
  try {
    const pin = parseDevicePassword(await connection.ask(connection.commands.requestPassword()))
    if (pin !== written) throw new Error('device_password_write_mismatch')
    return true
  } catch (failure) {
    // The mismatch thrown above lands here too and must be thrown on. Silence becomes null
    // instead, so the accepted write still stands.
    return supportAfterFailure(failure)
  }
}
