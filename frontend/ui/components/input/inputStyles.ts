import checkbox from './checkbox.css?inline';
import textInput from './textInput.css?inline';

/** The look of native check boxes, for every shadow root that draws them. */
export const checkboxStyles = {cssText: checkbox};
/** The look of text fields of the class "rorezuvu-text-input". */
export const textInputStyles = {cssText: textInput};

/** The same as bare texts, for what embeds them in a style element. */
export const checkboxStylesRaw = checkbox;
export const textInputStylesRaw = textInput;
