// Starts an empty list that other scripts can reach as a global.
globalThis.shop = [];
