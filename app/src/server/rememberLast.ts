/** Keeps the last result of work that is often asked for again with the same text. */
export function rememberLast<Result>(work: (text: string) => Result): (text: string) => Result {
  let last: {text: string; result: Result} | undefined;
  return text => {
    if (last?.text !== text) {
      last = {text, result: work(text)};
    }
    return last.result;
  };
}
