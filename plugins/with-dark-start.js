// The app is dark on every phone. Expo tells Android so when the bar with the phone's own buttons has its colours already:
// on a phone in light mode that bar would stay light.

const { withMainApplication } = require('expo/config-plugins')

const start = 'super.onCreate()\n'
const delegate = 'androidx.appcompat.app.AppCompatDelegate'

module.exports = (config) =>
  withMainApplication(config, (project) => {
    const { contents } = project.modResults
    if (!contents.includes(start)) throw new Error(`The native project has no line ${start}`)
    const dark = `    ${delegate}.setDefaultNightMode(${delegate}.MODE_NIGHT_YES)\n`
    project.modResults.contents = contents.replace(start, start + dark)
    return project
  })
