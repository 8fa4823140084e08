/** What older Android versions say before they ask for the location. */
export const wifiPermission = {
  title: "Read the phone's Wi-Fi",
  fillsName:
    'Android counts the Wi-Fi name as location information. It only fills in the network name. Your location is neither saved nor sent.',
  finishesSetup: 'Android counts Wi-Fi details as location information. They are only used for Wi-Fi setup.',
  allow: 'Allow',
  notNow: 'Not now',
}
