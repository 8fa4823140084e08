export const members = {
  installHint: 'Install and set up devices',
}
