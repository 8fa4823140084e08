// What every tracer for developers is made with. They are off unless built on.

export type ConsoleTracerOptions = {
  enabled?: boolean
  logger?: { info(text: string): void; warn(text: string): void }
}

export const consoleLogger = {
  info: (text: string) => console.info(text),
  warn: (text: string) => console.info(text),
}
