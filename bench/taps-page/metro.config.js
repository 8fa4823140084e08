// Gets the Metro configuration from the shared script, for this folder.
module.exports = require('../../scripts/metro-page.cjs')(__dirname)
