declare module 'virtual:live-metrics-reporter' {
  /** Made at build time by scripts/injectedScripts.ts. */
  const source: string;
  export default source;
}
