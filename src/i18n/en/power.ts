/**
 * English wording for power, with states kept apart from commands. `mixed` and `unknown` differ:
 * the first is a known, partly lit state.
 */
export const power = {
  on: 'On',
  off: 'Off',
  mixed: 'Partly on',
  unknown: 'Status unknown',
  allOn: 'All on',
  allOff: 'All off',
  turnOn: 'Turn on',
  turnOff: 'Turn off',
  turnOnNamed: '{{name}}, turn on',
  turnOffNamed: '{{name}}, turn off',
}
