declare module 'virtual:extension-api' {
  /** An expression whose value is the function of api/extensionAPI.ts. Made by scripts/injectedScripts.ts. */
  const source: string;
  export default source;
}
