/**
 * Language names, each written in its own language so that its speakers can recognise it.
 */
export const language = {
  zhName: '简体中文',
  enName: 'English',
  esName: 'Español',
}
