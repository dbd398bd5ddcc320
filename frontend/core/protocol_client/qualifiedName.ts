/** "Runtime" and "enable" make "Runtime.enable". */
export function qualifyName(domain: string, name: string): string {
  return `${domain}.${name}`;
}

/** The domain and the member of a qualified name. Anything after a second dot is dropped. */
export function splitQualifiedName(name: string): [domain: string, member: string] {
  const [domain = '', member = ''] = name.split('.', 2);
  return [domain, member];
}
