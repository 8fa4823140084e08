import type { Page } from '@playwright/test'

/** Answers a page's questions to the backend from a local one: the app has one backend's address built in. */
export const askLocalBackend = (page: Page, backendUrl: string) =>
  page.route(/^http:\/\/[^/]+\/(auth|rest|functions)\/v1\//, (route) => {
    const { pathname, search } = new URL(route.request().url())
    return route.continue({ url: `${backendUrl}${pathname}${search}` })
  })
