/** The package's types only cover its main module, which comes with a large table of properties. */
declare module 'css-tree/tokenizer' {
  export {tokenize, tokenTypes} from 'css-tree';
}
