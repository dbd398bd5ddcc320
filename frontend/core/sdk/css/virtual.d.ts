declare module 'virtual:css-properties' {
  /** Made at build time by scripts/cssProperties.ts. */
  const properties: import('./propertyTables.ts').PropertyDefinition[];
  export default properties;
}
