declare const brand: unique symbol;

/** A `T` that only the functions which vouch for it produce, told apart by the compiler and free at run time. */
export type Brand<T, Name extends string> = T & {readonly [brand]: Name};
