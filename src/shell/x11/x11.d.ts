/** The `x11` package brings no types; `connection.ts` describes what we use of it. */
declare module 'x11' {
  const x11: { createClient(options: object, onReady: (error: Error | undefined, display: unknown) => void): unknown }
  export default x11
}
