/** The bundler puts these files into the program: as their text, and as a `data:` address. */
declare module '*?raw' {
  const text: string
  export default text
}
declare module '*?inline' {
  const dataUrl: string
  export default dataUrl
}
