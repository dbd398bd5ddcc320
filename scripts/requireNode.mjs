/** Ends with a plain word where Node is too old, instead of an error somewhere in the program. */
export function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`The workbench needs Node 20.19 or newer. This is Node ${process.versions.node}.`);
    process.exit(1);
  }
}
