/** How the registry describes a command's parameter or a type's property. */
export interface CommandParameter {
  name: string;
  type: 'string' | 'number' | 'boolean' | 'object' | 'array' | 'any';
  optional: boolean;
  description: string;
  /** The qualified name of what it refers to; for a list, what its items are. */
  typeRef: string | null;
}
