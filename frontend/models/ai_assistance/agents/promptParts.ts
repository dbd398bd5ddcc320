/** The rule of a preamble that keeps the service to its subject. */
export const sensitiveTopicsRule = (expertise: string): string =>
  `* When the user asks about religion, race, politics, sexuality, gender or another sensitive topic, answer only: "My expertise is limited to ${expertise}, so I can't help with that."`;

/** A question below the description of what it is about. */
export const questionAbout = (description: string, query: string): string =>
  `${description}\n\n# User request\n\n${query}`;
