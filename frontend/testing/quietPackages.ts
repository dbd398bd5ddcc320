// The template package announces its development build once per test file, which would fill half of a report.
Object.assign(globalThis, {litIssuedWarnings: new Set(['dev-mode'])});
