// iPhones tell their user what a permission is for. This gives them the English texts; `locales` in app.json has all three
// languages.

const { ios: purposes } = require('../src/i18n/purposes/en.json')

module.exports = ({ ios, ...config }) => ({
  ...config,
  ios: { ...ios, infoPlist: { ...ios.infoPlist, ...purposes } },
})
