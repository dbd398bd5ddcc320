import type {NameValue} from '#core/sdk/network/NetworkRequest.ts';
import {type HeaderOverride, parseHeaderOverrides} from '#models/persistence/headerOverrides.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {compareHeaders, type HeaderRowData} from './headerRowData.ts';

/** Edits the current rules of the file, since it may have been changed elsewhere. A damaged file stays untouched. */
export function editHeaderFile(file: UISourceCode, edit: (rules: HeaderOverride[]) => void): void {
  const rules = parseHeaderOverrides(file.workingCopy(), file.url());
  if (rules) {
    edit(rules);
    file.setWorkingCopy(JSON.stringify(rules, null, 2));
    file.commitWorkingCopy();
  }
}

function removeFirst(headers: NameValue[], {name, value}: Pick<HeaderRowData, 'name' | 'value'>): boolean {
  const index = headers.findIndex(header => compareHeaders(header.name, name) && compareHeaders(header.value, value));
  return index !== -1 && headers.splice(index, 1).length > 0;
}

/** Saves an edited row in the last rule, or in a new one if that applies to another file. `rows` contains the row. */
export function writeOverride(
  rules: HeaderOverride[],
  applyTo: string,
  previous: Pick<HeaderRowData, 'name' | 'value'>,
  edited: HeaderRowData,
  rows: readonly HeaderRowData[],
): void {
  if (rules.at(-1)?.applyTo !== applyTo) {
    rules.push({applyTo, headers: []});
  }
  const rule = rules[rules.length - 1];
  const isCookie = edited.name === 'set-cookie';
  if (isCookie || !compareHeaders(edited.name, previous.name)) {
    removeFirst(rule.headers, previous);
  }
  if (!isCookie) {
    rule.headers = rule.headers.filter(({name}) => !compareHeaders(name, edited.name));
  }
  const isOverriding = (row: HeaderRowData): boolean =>
    compareHeaders(row.name, edited.name) &&
    !row.isDeleted &&
    Boolean(row.isOverride || !compareHeaders(row.value, row.originalValue));
  const written = isCookie ? [edited] : rows.filter(isOverriding);
  rule.headers.push(...written.map(({name, value}) => ({name, value: value ?? ''})));
  if (!rule.headers.length) {
    rules.pop();
  }
}

/** Removes a header from the last rule for this file that has it. */
export function removeOverride(rules: HeaderOverride[], applyTo: string, header: NameValue): void {
  const index = rules.findLastIndex(rule => rule.applyTo === applyTo && removeFirst(rule.headers, header));
  if (index !== -1 && !rules[index].headers.length) {
    rules.splice(index, 1);
  }
}
