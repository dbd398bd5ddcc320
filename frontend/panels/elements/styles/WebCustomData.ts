import dataURL from '@vscode/web-custom-data/data/browsers.css-data.json?url';
import type {CSSPropertyDocs} from '#panels/elements/components/CSSPropertyDocsView.ts';

let properties: Promise<Map<string, CSSPropertyDocs>> | undefined;

/** The documentation of CSS properties. The large file is fetched on the first look-up. */
export class WebCustomData {
  /** Undefined for unknown names, and for all when the file cannot be read. */
  static async findCssProperty(name: string): Promise<CSSPropertyDocs | undefined> {
    properties ??= fetch(dataURL)
      .then(response => response.json())
      .then(
        (data: {properties: CSSPropertyDocs[]}) => new Map(data.properties.map(property => [property.name, property])),
      )
      .catch(() => new Map());
    return (await properties).get(name);
  }
}
