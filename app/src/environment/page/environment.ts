import {followSystemColours} from '../../colours.ts';
import type {EnvironmentState, EnvironmentVariable} from '../EnvironmentStore.ts';
import type {EnvironmentValue} from '../SystemVariables.ts';
import {ValueField} from './ValueField.ts';

declare const rorezuvuHost: {
  getEnvironment(): Promise<EnvironmentState>;
  setEnvironment(values: Record<string, string>): Promise<EnvironmentState>;
  addEnvironmentVariable(variable: {key: string; description: string}): Promise<EnvironmentState>;
  /** Null when the user has cancelled. */
  deleteEnvironmentVariable(key: string): Promise<EnvironmentState | null>;
};

const find = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;
const rows = find('rows');
const addForm = find('add-form');
const newKey = find<HTMLInputElement>('new-key');
const newDescription = find<HTMLInputElement>('new-description');
const status = find('status');
const fields = new Map<string, ValueField>();

/** Reads all variables. Known rows stay, with the focus and with texts that are not saved yet, unless it discards them. */
async function load({discardsTyped = false} = {}): Promise<void> {
  const {supported, variables, values, history} = await rorezuvuHost.getEnvironment();
  find('unsupported').hidden = supported;
  for (const element of document.querySelectorAll<HTMLElement>('.for-saving')) {
    element.hidden = !supported;
  }
  if (!supported) {
    rows.replaceChildren(...variables.map(variable => createRow(variable, createText(values[variable.key]))));
    return;
  }
  if (discardsTyped) {
    fields.clear();
    rows.replaceChildren();
  }
  for (const variable of variables) {
    const {key} = variable;
    let field = fields.get(key);
    if (!field) {
      field = new ValueField(key);
      fields.set(key, field);
      const row = createRow(variable, field.element);
      if (variable.custom) {
        row.append(createDeleteButton(key, row));
      }
      rows.append(row);
    }
    field.update(values[key]?.value ?? '', history[key] ?? []);
  }
}

function createText({exists, value}: EnvironmentValue): HTMLElement {
  const element = document.createElement(exists ? 'code' : 'small');
  element.textContent = exists ? value || '（空字符串）' : '未设置';
  return element;
}

function createRow({key, description}: EnvironmentVariable, value: HTMLElement): HTMLElement {
  const row = document.createElement('div');
  row.className = 'row';
  const name = document.createElement('div');
  name.className = 'name';
  for (const [tag, text] of [
    ['code', key],
    ['small', description],
  ]) {
    const line = document.createElement(tag);
    line.textContent = text;
    name.append(line);
  }
  row.append(name, value);
  return row;
}

function createDeleteButton(key: string, row: HTMLElement): HTMLElement {
  const button = document.createElement('button');
  button.className = 'delete';
  button.textContent = '删除';
  button.setAttribute('aria-label', `删除 ${key}`);
  button.addEventListener('click', () => deleteVariable(key, row, button));
  return button;
}

/** The reason of a failed operation. The program's messages are written for the user. */
const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

async function addVariable(): Promise<void> {
  const key = newKey.value.trim().toUpperCase();
  status.textContent = '正在添加…';
  try {
    await rorezuvuHost.addEnvironmentVariable({key, description: newDescription.value});
    newKey.value = newDescription.value = '';
    addForm.hidden = true;
    await load();
    // The user may already be typing in another row.
    if (!rows.contains(document.activeElement)) {
      fields.get(key)?.input.focus();
    }
    status.textContent = `已添加 ${key}，填写值后请点击“保存到系统”。`;
  } catch (error) {
    status.textContent = `添加失败：${reasonOf(error)}`;
  }
}

async function save(): Promise<void> {
  const values = Object.fromEntries([...fields].map(([key, field]) => [key, field.takeValue()]));
  status.textContent = '正在写入…';
  try {
    await rorezuvuHost.setEnvironment(values);
    for (const [key, value] of Object.entries(values)) {
      fields.get(key)?.written(value);
    }
    await load();
    status.textContent = '已保存，请重启目标应用。';
  } catch (error) {
    status.textContent = `保存失败：${reasonOf(error)}`;
  }
}

async function deleteVariable(key: string, row: HTMLElement, button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  try {
    if (await rorezuvuHost.deleteEnvironmentVariable(key)) {
      row.remove();
      fields.delete(key);
      status.textContent = `已删除 ${key}，历史值已保留，请重启目标应用。`;
    }
  } catch (error) {
    status.textContent = `删除失败：${reasonOf(error)}`;
  }
  button.disabled = false;
}

followSystemColours();
addForm.addEventListener('submit', event => {
  event.preventDefault();
  void addVariable();
});
find('add').addEventListener('click', () => {
  addForm.hidden = false;
  newKey.focus();
});
find('cancel-add').addEventListener('click', () => {
  addForm.hidden = true;
});
find('save').addEventListener('click', save);
find('refresh').addEventListener('click', () => load({discardsTyped: true}).catch(() => {}));
load().catch(() => {});
