// On Android the microphone library wants to know of every Bluetooth link, also in an app that never records. At each one
// it looks for a headset and tries recorders out. Nothing here needs that, so its request is dropped.

const { withMainApplication } = require('expo/config-plugins')

const end = '\n}\n'

const override = `
  override fun registerReceiver(
    receiver: android.content.BroadcastReceiver?,
    filter: android.content.IntentFilter?
  ): android.content.Intent? {
    val watchesLinks = filter?.hasAction(android.bluetooth.BluetoothDevice.ACTION_ACL_DISCONNECTED) == true
    return if (watchesLinks) null else super.registerReceiver(receiver, filter)
  }
`

module.exports = (config) =>
  withMainApplication(config, (project) => {
    const { contents } = project.modResults
    if (!contents.endsWith(end)) throw new Error('The native project has no class at its end')
    project.modResults.contents = `${contents.slice(0, -end.length)}\n${override}}\n`
    return project
  })
