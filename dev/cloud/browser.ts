import type { Page } from '@playwright/test'

/** The app has one backend's address built in. */
export const backendAddress = /^http:\/\/[^/]+\/(auth|rest|functions)\/v1\//

/** Answers a page's questions to the backend from a local one. */
export const askLocalBackend = (page: Page, backendUrl: string) =>
  page.route(backendAddress, (route) => {
    const { pathname, search } = new URL(route.request().url())
    return route.continue({ url: `${backendUrl}${pathname}${search}` })
  })
