/*
 * Defines the events with which a tab asks for an annotation to be revealed or removed. Both
 * bubble and are composed, so they cross shadow roots on their way up to the sidebar's element,
 * and the global map gives their listeners typed events.
 */
import type {Annotation} from '#models/trace/types/File.ts';

// What the sidebar's tabs ask of the panel, which listens on the sidebar's element.

export class RevealAnnotation extends Event {
  static readonly eventName = 'revealannotation';
  readonly annotation: Annotation;

  constructor(annotation: Annotation) {
    super(RevealAnnotation.eventName, {bubbles: true, composed: true});
    this.annotation = annotation;
  }
}

export class RemoveAnnotation extends Event {
  static readonly eventName = 'removeannotation';
  readonly removedAnnotation: Annotation;

  constructor(removedAnnotation: Annotation) {
    super(RemoveAnnotation.eventName, {bubbles: true, composed: true});
    this.removedAnnotation = removedAnnotation;
  }
}

declare global {
  interface HTMLElementEventMap {
    revealannotation: RevealAnnotation;
    removeannotation: RemoveAnnotation;
  }
}
