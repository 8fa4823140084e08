/**
 * Holds one English hint that names the setup tasks: Wi-Fi, firmware and strip length.
 */
export const members = {
  installHint: 'Set up Wi-Fi, firmware, and strip length',
}
