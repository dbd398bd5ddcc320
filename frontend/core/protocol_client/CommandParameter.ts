/** How the registry describes a command's parameter or a type's property. */
export interface CommandParameter {
  name: string;
  type: 'string' | 'number' | 'boolean' | 'object' | 'array' | 'any';
  optional: boolean;
  description: string;
  /** The qualified name of the type that it refers to, or of the items if it is a list. */
  typeRef: string | null;
}
