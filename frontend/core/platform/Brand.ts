declare const brand: unique symbol;

/**
 * A `T` that only certain functions produce. The compiler tells it apart from other values; at run time it is a plain
 * `T`.
 */
export type Brand<T, Name extends string> = T & {readonly [brand]: Name};
