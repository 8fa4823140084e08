// Metro's settings for a page of its own in a folder of this project.

const { resolve } = require('node:path')
const config = require('../metro.config')

const projectFolder = resolve(__dirname, '..')

module.exports = (folder) => ({
  ...config,
  projectRoot: folder,
  server: { ...config.server, unstable_serverRoot: folder },
  watchFolders: [projectFolder],
  resolver: { ...config.resolver, nodeModulesPaths: [resolve(projectFolder, 'node_modules')] },
})
