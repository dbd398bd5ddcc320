const NOTHING = -1;

/** An input for a variable's value, with a list of its former values. */
export class ValueField {
  readonly element = document.createElement('div');
  readonly input = document.createElement('input');
  readonly #list = document.createElement('div');
  #history: string[] = [];
  /** What the system has; another text in the input is unsaved. */
  #saved = '';
  #matches: string[] = [];
  #active = NOTHING;

  constructor(key: string) {
    const {element, input} = this;
    const list = this.#list;
    const toggle = document.createElement('button');
    element.className = 'value';
    element.append(input, toggle, list);

    input.dataset['key'] = key;
    input.autocomplete = 'off';
    input.spellcheck = false;
    list.id = `history-of-${key}`;
    list.className = 'history';
    list.hidden = true;
    toggle.className = 'toggle';
    toggle.textContent = '▾';
    toggle.tabIndex = -1;
    for (const [target, attributes] of [
      [
        input,
        {
          role: 'combobox',
          'aria-label': `${key} 的值`,
          'aria-autocomplete': 'list',
          'aria-expanded': 'false',
          'aria-controls': list.id,
        },
      ],
      [toggle, {'aria-label': `选择 ${key} 的历史值`}],
      [list, {role: 'listbox', 'aria-label': `${key} 的历史值`}],
    ] as const) {
      for (const [name, text] of Object.entries(attributes)) {
        target.setAttribute(name, text);
      }
    }

    input.addEventListener('focus', () => this.#show(input.value));
    input.addEventListener('input', () => this.#show(input.value));
    input.addEventListener('blur', () => this.takeValue());
    input.addEventListener('keydown', event => this.#keyPressed(event));
    element.addEventListener('focusout', ({relatedTarget}) => {
      if (!(relatedTarget instanceof Node && element.contains(relatedTarget))) {
        this.#close();
      }
    });
    for (const target of [toggle, list]) {
      target.addEventListener('mousedown', event => event.preventDefault());
    }
    toggle.addEventListener('click', () => {
      const wasOpen = !list.hidden;
      input.focus();
      if (wasOpen) {
        this.#close();
      } else {
        this.#show('');
      }
    });
  }

  /** Takes the variable's value and its former ones. A text that the user has typed and not saved stays. */
  update(value: string, history: readonly string[]): void {
    const isUnsaved = this.input.value.trim() !== this.#saved;
    this.#history = [...new Set(history.map(text => text.trim()))];
    this.#saved = value.trim();
    if (!isUnsaved && this.input.value.trim() !== this.#saved) {
      this.input.value = this.#saved;
    }
  }

  /** Call this when the value was written, before the next `update`. The user may have gone on typing since. */
  written(value: string): void {
    this.#saved = value;
  }

  /** Returns the value to save, trimmed, and shows it that way. */
  takeValue(): string {
    const value = this.input.value.trim();
    if (this.input.value !== value) {
      this.input.value = value;
    }
    return value;
  }

  /** Lists the former values that hold the text. */
  #show(text: string): void {
    const query = text.trim().toLowerCase();
    this.#matches = this.#history.filter(value => value.toLowerCase().includes(query));
    this.#list.replaceChildren(
      ...this.#matches.map((value, index) => {
        const option = document.createElement('div');
        option.id = `${this.#list.id}-${index}`;
        option.setAttribute('role', 'option');
        option.textContent = value || '（空字符串）';
        option.addEventListener('click', () => this.#choose(value));
        return option;
      }),
    );
    if (this.#matches.length === 0) {
      const line = document.createElement('div');
      line.textContent = this.#history.length ? '无匹配历史，可直接输入新值' : '暂无历史，保存后会记录';
      this.#list.append(line);
    }
    this.#list.hidden = false;
    this.input.setAttribute('aria-expanded', 'true');
    this.#activate(NOTHING);
  }

  #close(): void {
    this.#list.hidden = true;
    this.input.setAttribute('aria-expanded', 'false');
    this.#activate(NOTHING);
  }

  #choose(value: string): void {
    this.input.value = value;
    this.input.focus();
    this.#close();
  }

  #activate(index: number): void {
    this.#active = index;
    for (const [i, option] of [...this.#list.querySelectorAll('[role=option]')].entries()) {
      option.setAttribute('aria-selected', String(i === index));
    }
    if (index === NOTHING) {
      this.input.removeAttribute('aria-activedescendant');
    } else {
      this.input.setAttribute('aria-activedescendant', `${this.#list.id}-${index}`);
      this.#list.children[index].scrollIntoView({block: 'nearest'});
    }
  }

  #keyPressed(event: KeyboardEvent): void {
    if (event.isComposing) {
      return;
    }
    const count = this.#matches.length;
    switch (event.key) {
      case 'Escape':
        event.preventDefault();
        this.#close();
        break;
      case 'ArrowDown':
      case 'ArrowUp': {
        event.preventDefault();
        if (this.#list.hidden) {
          this.#show('');
        }
        const isDown = event.key === 'ArrowDown';
        const from = this.#active === NOTHING && !isDown ? 0 : this.#active;
        if (this.#matches.length > 0) {
          this.#activate((from + (isDown ? 1 : -1) + this.#matches.length) % this.#matches.length);
        }
        break;
      }
      case 'Enter':
        if (!this.#list.hidden && this.#active !== NOTHING && count > 0) {
          event.preventDefault();
          this.#choose(this.#matches[this.#active]);
        }
        break;
      case 'Tab':
        this.#close();
    }
  }
}
