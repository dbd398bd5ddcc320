import {type Extension, StateEffect, StateField} from '@codemirror/state';
import {type PanelConstructor, showPanel} from '@codemirror/view';
import type {Infobar} from '#ui/legacy/overlays/Infobar.ts';

export const addInfobar = StateEffect.define<Infobar>();
export const removeInfobar = StateEffect.define<Infobar>();

/** The editor keeps a panel as long as it gets the same constructor for it. */
const field = StateField.define<ReadonlyMap<Infobar, PanelConstructor>>({
  create: () => new Map(),
  update(bars, {effects}) {
    let updated = bars;
    for (const effect of effects) {
      if (effect.is(addInfobar) && !updated.has(effect.value)) {
        const {element} = effect.value;
        updated = new Map([...updated, [effect.value, () => ({dom: element, top: true})]]);
      } else if (effect.is(removeInfobar) && updated.has(effect.value)) {
        updated = new Map([...updated].filter(([bar]) => bar !== effect.value));
      }
    }
    return updated;
  },
  provide: bars => showPanel.computeN([bars], state => [...state.field(bars).values()]),
});

/** The area above the text, where infobars come and go by the two effects. */
export const infobarArea: Extension = field;
