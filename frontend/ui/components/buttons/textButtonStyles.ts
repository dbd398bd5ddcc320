import cssText from './textButton.css?inline';

/** The look of native buttons of the class "text-button", for every shadow root that draws them. */
export const textButtonStyles = {cssText};
