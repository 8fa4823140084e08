// The generated native projects start a component called "main"; ours is registered under the app's own name.

const { withAppDelegate, withMainActivity } = require('expo/config-plugins')

const componentName = 'Sorvik'

module.exports = (config) => {
  const withAndroid = withMainActivity(config, rename('getMainComponentName(): String = "main"'))
  return withAppDelegate(withAndroid, rename('withModuleName: "main"'))
}

function rename(line) {
  return (project) => {
    const { contents } = project.modResults
    if (!contents.includes(line)) throw new Error(`The native project has no line ${line}`)
    project.modResults.contents = contents.replace(line, line.replace('"main"', `"${componentName}"`))
    return project
  }
}
