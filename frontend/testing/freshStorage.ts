// Test files follow one another in the same browser profile. What one has stored must not change the next, so this comes
// before all modules that read it.
globalThis.localStorage?.clear();
