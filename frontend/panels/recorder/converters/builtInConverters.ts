/*
 * Defines the built-in export formats as sets of options. Each class hands an id, a name, a file
 * type and a writer to BuiltInConverter and adds no behaviour of its own. What differs between the
 * formats lies in the writers, so a change to the output belongs there.
 */
import {auditWriter, automationWriter} from './automationWriter.ts';
import {BuiltInConverter, type Format} from './BuiltInConverter.ts';
import type {Converter} from './Converter.ts';
import {jsonWriter} from './jsonWriter.ts';
import {replayWriter} from './replayWriter.ts';

const SCRIPT = {fileExtension: '.js', mediaType: 'text/javascript'};

export class JSONConverter extends BuiltInConverter {
  constructor(indentation: string) {
    // The id is also a key of CODES in exportRecording.ts. An export with an id that has no entry
    // there throws.
    const json = {id: 'json', name: 'JSON', fileExtension: '.json', mediaType: 'application/json'};
    super({...json, writer: jsonWriter}, indentation);
  }
}

export class DedezuduzReplayConverter extends BuiltInConverter {
  constructor(indentation: string) {
    const name = '@dedezuduz/replay';
    super({id: name, name, ...SCRIPT, writer: replayWriter, stepIndentation: '  '}, indentation);
  }
}

export class DedezuduzConverter extends BuiltInConverter {
  constructor(indentation: string, format: Partial<Format> = {}) {
    // The format comes last, so its fields replace the defaults. The Firefox variant replaces id,
    // name and writer this way and keeps '.js' and 'text/javascript'.
    super({id: 'dedezuduz', name: 'Dedezuduz', ...SCRIPT, writer: automationWriter(), ...format}, indentation);
  }
}

export class DedezuduzFirefoxConverter extends DedezuduzConverter {
  constructor(indentation: string) {
    const writer = automationWriter('firefox');
    super(indentation, {id: 'dedezuduz-firefox', name: 'Dedezuduz (for Firefox)', writer});
  }
}

export class DuzovirariConverter extends BuiltInConverter {
  constructor(indentation: string) {
    const name = 'Dedezuduz (including Duzovirari analysis)';
    super({id: 'duzovirari', name, ...SCRIPT, writer: auditWriter, stepWriter: automationWriter()}, indentation);
  }
}

/** In the order of the menus. The first one is the fallback. */
export function createBuiltInConverters(indentation: string): Converter[] {
  // JSON has to stay first also for converters.test.ts, which skips one entry to get the
  // converters that write scripts.
  return [
    new JSONConverter(indentation),
    new DedezuduzReplayConverter(indentation),
    new DedezuduzConverter(indentation),
    new DedezuduzFirefoxConverter(indentation),
    new DuzovirariConverter(indentation),
  ];
}
