// The package is installed on a Mac only.
declare module 'vantrel-ax-tree' {
  const module: import('./ax-module').AxModule
  export default module
}
