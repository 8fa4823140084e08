/** What lies over the app's first page. */
export type Layer = {
  /** How often Back leads out of it; 0 once it is closed. */
  depth(): number
  goBack(): void
}

export type BackButton = {
  /** Back reaches the newest layer first. Returns the way to take it out. */
  add(layer: Layer): () => void
  /** To be told whenever a layer's depth may be another one. */
  follow(): void
}

// React Native tells navigators and sheets of a phone's Back by itself.
export const backButton: BackButton = { add: () => () => {}, follow() {} }
