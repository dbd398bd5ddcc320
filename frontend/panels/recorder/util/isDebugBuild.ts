/** If true, the clients log in the page's console, and the panel logs how long it handles each target event. */
export const isDebugBuild: boolean = false;
