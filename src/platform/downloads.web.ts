import type { Downloads } from './downloads'
import { fileAt } from './files.web'

export type * from './downloads'

export const downloads: Downloads | null = {
  requestPermission: async () => 'granted',
  async add(path, fileName) {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(await fileAt(path))
    link.download = fileName
    link.click()
    // The browser reads the file after the click.
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  },
}
