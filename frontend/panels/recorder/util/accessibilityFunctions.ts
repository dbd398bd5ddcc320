/** An expression for the functions that the browser's command line offers. Older browsers don't have them. */
export const accessibilityFunctions =
  "typeof getAccessibleName === 'function' ? {getAccessibleName, getAccessibleRole} : null";
