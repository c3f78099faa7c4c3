/**
 * Types the default export of a virtual module, which has no source file to take types from.
 */
declare module 'virtual:first-content' {
  const content: import('../data/content/first').FirstContent
  export default content
}
