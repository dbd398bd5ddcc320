import official from 'axe-core/locales/zh_CN.json';
import missing from './accessibilityTexts.zh.json';

interface Texts {
  [key: string]: string | Texts;
}

const merge = (texts: Texts, others: Texts): Texts =>
  Object.fromEntries(
    [...new Set([...Object.keys(texts), ...Object.keys(others)])].map(key => {
      const [text, other] = [texts[key], others[key]];
      return [key, typeof text === 'object' && typeof other === 'object' ? merge(text, other) : (other ?? text)];
    }),
  );

/** The rule engine's Chinese texts, with those that its own translation lacks. */
export const chinese = merge(official, missing);
