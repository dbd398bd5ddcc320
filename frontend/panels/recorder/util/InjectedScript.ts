let source: Promise<string> | undefined;

/** The text of the client that runs in the page. */
export const InjectedScript = {
  get(): Promise<string> {
    source ??= import('virtual:recording-client').then(module => module.default);
    return source;
  },
};
