/*
 * Keeps the choices for interpreting memory values in one setting, and converts between the set
 * and map that the inspector uses and plain arrays, which unlike those two survive being written
 * as JSON.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import type {LMISettings} from '#ui/components/linear_memory_inspector/LinearMemoryInspector.ts';
import {
  type Endianness,
  getDefaultValueTypeMapping,
} from '#ui/components/linear_memory_inspector/ValueInterpreterDisplayUtils.ts';

function setting() {
  // The mapping's keys double as the list of types that are shown by default.
  const defaults = getDefaultValueTypeMapping();
  return Settings.instance().createSetting('lmi-interpreter-settings', {
    valueTypes: [...defaults.keys()],
    valueTypeModes: [...defaults],
    endianness: 'Little Endian' as Endianness,
  });
}

/** One record serves all tabs; each reads it once, when it opens. */
export function loadSettings(): LMISettings {
  const {valueTypes, valueTypeModes, endianness} = setting().get();
  return {valueTypes: new Set(valueTypes), modes: new Map(valueTypeModes), endianness};
}

export function saveSettings({valueTypes, modes, endianness}: LMISettings): void {
  setting().set({valueTypes: [...valueTypes], valueTypeModes: [...modes], endianness});
}
