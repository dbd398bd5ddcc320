declare module 'virtual:aria-metadata' {
  /** Made at build time by scripts/ariaMetadata.ts. */
  const config: import('./ARIAMetadata.ts').ARIAMetadataConfig;
  export default config;
}
