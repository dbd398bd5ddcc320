/** When true, the clients log in the page's console, and the time for each event about a target is logged here. */
export const isDebugBuild: boolean = false;
