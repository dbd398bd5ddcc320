/** Whether a step failed because no element matched its selectors in time. */
export const isMissingElement = ({message}: Error): boolean => /^could not find element/i.test(message);
