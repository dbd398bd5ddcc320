export function checkContextValue(_context: string | number): void {}
