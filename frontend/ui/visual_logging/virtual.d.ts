declare module 'virtual:jslog-contexts' {
  /** Every word in the frontend's sources that may stand as a context. */
  export const contexts: ReadonlySet<string>;
}
