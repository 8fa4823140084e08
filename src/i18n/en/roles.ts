/**
 * English names for the garden roles, looked up by role key.
 */
export const roles = {
  owner: 'Owner',
  user: 'User',
  guest: 'Guest',
  installer: 'Installer',
}
