export interface ImageData {
  /** An address, or for an icon a name of the icon registry or an address. */
  src: string;
  isIcon: boolean;
  color?: string;
  width?: string;
  height?: string;
}

/** The images that texts may show, by the keys that stand in them. */
export const markdownImages: ReadonlyMap<string, ImageData> = new Map();

export function getMarkdownImage(key: string): ImageData {
  const image = markdownImages.get(key);
  if (!image) {
    throw new Error(`Markdown image with key '${key}' is not available, please check MarkdownImagesMap`);
  }
  return image;
}
