/**
 * Serves this folder as a Metro project of its own on the app's settings, while sources and
 * packages come from two folders up.
 */
const { resolve } = require('node:path')
const config = require('../../metro.config')

const projectFolder = resolve(__dirname, '../..')

module.exports = {
  ...config,
  projectRoot: __dirname,
  server: { ...config.server, unstable_serverRoot: __dirname },
  watchFolders: [projectFolder],
  resolver: { ...config.resolver, nodeModulesPaths: [resolve(projectFolder, 'node_modules')] },
}
