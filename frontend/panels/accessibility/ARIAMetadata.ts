/*
 * Tells which values an ARIA attribute or the role may have. The imported configuration is indexed
 * by attribute name in one shared instance, which ariaMetadata creates on its first call.
 */
import config from 'virtual:aria-metadata';

export interface AttributeConfig {
  name: string;
  type: string;
  enum?: string[];
}

export interface ARIAMetadataConfig {
  attributes: AttributeConfig[];
  roles: Array<{name: string}>;
}

export class Attribute {
  readonly #values: string[];

  constructor({type, enum: values = []}: AttributeConfig) {
    // A boolean type overrides a listed enum; other types without an enum get an empty list.
    this.#values = type === 'boolean' ? ['true', 'false'] : values;
  }

  getEnum(): string[] {
    return this.#values;
  }
}

/** Which values ARIA attributes and the role may have. */
export class ARIAMetadata {
  readonly attributes = new Map<string, Attribute>();
  roleNames: string[] = [];

  constructor(config: ARIAMetadataConfig | null) {
    if (config) {
      this.initialize(config);
    }
  }

  initialize({attributes, roles}: ARIAMetadataConfig): void {
    for (const attribute of attributes) {
      this.attributes.set(attribute.name, new Attribute(attribute));
    }
    this.roleNames = roles.map(({name}) => name);
  }

  /** Empty where any text will do. */
  valuesForProperty(name: string): string[] {
    // A configured attribute wins even if its list is empty, because `??` skips null and undefined
    // alone. The stored array is handed out, not a copy, so callers must not change it.
    return this.attributes.get(name)?.getEnum() ?? (name === 'role' ? this.roleNames : []);
  }
}

let instance: ARIAMetadata | undefined;

export function ariaMetadata(): ARIAMetadata {
  instance ??= new ARIAMetadata(config);
  return instance;
}
