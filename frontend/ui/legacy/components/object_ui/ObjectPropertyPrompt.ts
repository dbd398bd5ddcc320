import {TextPrompt} from '#ui/legacy/editing/TextPrompt.ts';

/** Completes what the selected execution context knows. */
export class ObjectPropertyPrompt extends TextPrompt {
  constructor() {
    super();
    this.initialize(async (...query) => {
      // Loaded here, since few objects are ever edited.
      const {completeInContext} = await import('#ui/components/text_editor/javascript.ts');
      return completeInContext(...query);
    });
  }
}
