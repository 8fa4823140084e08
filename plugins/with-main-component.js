// The generated native projects start a component called "main"; ours is registered under the app's own name.

const { withAppDelegate, withMainActivity } = require('expo/config-plugins')

const componentName = 'Sorvik'

// What an iPhone's window asks for the name.
const factory = '  var reactNativeFactory: RCTReactNativeFactory?\n'
const factoryWithName = `${factory}  var reactNativeFactoryModuleName: String { "${componentName}" }\n`

module.exports = (config) => {
  const name = (called) => `getMainComponentName(): String = "${called}"`
  const withAndroid = withMainActivity(config, replace(name('main'), name(componentName)))
  return withAppDelegate(withAndroid, replace(factory, factoryWithName))
}

function replace(line, ours) {
  return (project) => {
    const { contents } = project.modResults
    if (!contents.includes(line)) throw new Error(`The native project has no line ${line}`)
    project.modResults.contents = contents.replace(line, ours)
    return project
  }
}
