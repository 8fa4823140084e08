/**
 * English labels for the app's tabs, looked up by tab key.
 */
export const tabs = {
  devices: 'Devices',
  scenes: 'Scenes',
  automation: 'Automation',
  me: 'Me',
  home: 'Home',
}
