// When its user changes the size of texts or of everything, or makes texts bold, Android starts an app's screens anew, and
// whatever was typed there is gone. React Native draws the new size by itself.

const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins')

const changes = ['fontScale', 'density', 'fontWeightAdjustment']

module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: activity } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults)
    const outlived = activity['android:configChanges'].split('|')
    activity['android:configChanges'] = [...new Set([...outlived, ...changes])].join('|')
    return project
  })
