import type { Page } from '@playwright/test'

/** Finds what can be seen: covered screens stay in the page, hidden. */
export const onScreen = (page: Page) => ({
  button: (name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true }),
  field: (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true }),
  heading: (name: string) => page.getByRole('heading', { name, exact: true }).filter({ visible: true }),
  text: (text: string | RegExp) => page.getByText(text).filter({ visible: true }),
  tab: (name: string) => page.getByRole('tab', { name, exact: true }),
  /** A button of the sheet that lies above the screen. */
  sheetButton: (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }),
})
