declare module 'virtual:images' {
  /** The way from a script to the images. */
  export const folder: string;
  export const names: readonly string[];
}
