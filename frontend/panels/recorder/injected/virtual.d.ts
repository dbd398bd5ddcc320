/** `injected.ts` as the text of a classic script. */
declare module 'virtual:recording-client' {
  const source: string;
  export default source;
}

/** An expression for the function that `replay.ts` exports. */
declare module 'virtual:replay-client' {
  const source: string;
  export default source;
}
