/**
 * Returns a constructor whose objects have the implementation's members, except for those that start with "_". An
 * extension's page can't access the implementation through them.
 */
export function publicFacade<Arguments extends unknown[], Implementation extends object>(
  implementationClass: new (...args: Arguments) => Implementation,
): new (
  ...args: Arguments
) => Implementation {
  return class {
    constructor(...args: Arguments) {
      const implementation = new implementationClass(...args);
      for (let level: object = implementation; level !== Object.prototype; level = Object.getPrototypeOf(level)) {
        for (const [name, member] of Object.entries(Object.getOwnPropertyDescriptors(level))) {
          if (name === 'constructor' || name.startsWith('_') || Object.hasOwn(this, name)) {
            continue;
          }
          const {get, value} = member;
          Object.defineProperty(this, name, {
            enumerable: true,
            ...(get
              ? {get: get.bind(implementation)}
              : {value: typeof value === 'function' ? value.bind(implementation) : value}),
          });
        }
      }
    }
  } as new (
    ...args: Arguments
  ) => Implementation;
}
