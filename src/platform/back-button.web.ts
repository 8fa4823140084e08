import type { BackButton, Layer } from './back-button'

export type * from './back-button'

// The browser's history gets an entry for each step that Back can take within the app. They share one address, and each
// knows its place. Whoever goes back in the history takes as many steps in the app; the first page's Back leaves the site.

const layers: Layer[] = []

const placeInHistory = (): number => history.state?.place ?? 0

let place = placeInHistory()
/** Where the way that the app asked for ends: `place` itself, once it is there. */
let goal = place
let lastPlace = place

// A page that adds entries after a Back, before anybody has touched it, is left altogether at the next one.
let isTouched = false
for (const touch of ['pointerdown', 'keydown']) {
  window.addEventListener(touch, () => (isTouched = true), { capture: true, passive: true })
}

const depth = () => layers.reduce((sum, layer) => sum + layer.depth(), 0)

/** Brings the history to where the app is. */
function follow() {
  if (place !== goal) return
  const wanted = depth()
  if (wanted > place && isTouched) {
    while (place < wanted) history.pushState({ place: ++place }, '')
    goal = lastPlace = place
  } else {
    goal = Math.min(wanted, lastPlace)
    if (goal !== place) history.go(goal - place)
  }
}

function goBack(steps: number) {
  isTouched = false
  for (let step = 0; step < steps; step++) {
    const before = depth()
    layers.findLast((layer) => layer.depth() > 0)?.goBack()
    // Some pages ask first.
    if (depth() >= before) return
  }
}

window.addEventListener('popstate', () => {
  place = placeInHistory()
  const steps = goal - place
  goal = place
  if (steps > 0) goBack(steps)
  follow()
})

// After a reload the app begins at its first page.
follow()

export const backButton: BackButton = {
  add(layer) {
    layers.push(layer)
    follow()
    return () => {
      layers.splice(layers.indexOf(layer), 1)
      follow()
    }
  },
  follow,
}
