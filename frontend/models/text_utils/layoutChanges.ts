interface Change {
  from: number;
  to: number;
  insert: string;
}

/**
 * The changes that turn one text into another, one for each run of white space that differs. From the first other
 * difference on, the rest is replaced whole.
 */
export function layoutChanges(before: string, after: string): Change[] {
  const changes: Change[] = [];
  const space = /\s*/y;
  const spaceAt = (text: string, offset: number) => {
    space.lastIndex = offset;
    return space.exec(text)![0];
  };
  for (let from = 0, read = 0; from < before.length || read < after.length; from++, read++) {
    const [old, insert] = [spaceAt(before, from), spaceAt(after, read)];
    if (before[from + old.length] !== after[read + insert.length]) {
      changes.push({from, to: before.length, insert: after.slice(read)});
      break;
    }
    if (old !== insert) {
      changes.push({from, to: from + old.length, insert});
    }
    from += old.length;
    read += insert.length;
  }
  return changes;
}
