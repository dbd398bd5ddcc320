/*
 * Splits the text of a reply into title, thought, action, answer and suggestions. One index moves
 * over the lines and is shared by the main loop and the two functions that take the lines of a
 * part, so each line is consumed once. The result holds an action, a thought without an answer, or
 * an answer, and the `answer` key tells the last from the others.
 */
import type {ParsedResponse} from './AiAgent.ts';

/**
 * `ACTION` has no colon because it stands alone on its line. Only these markers make a reply
 * structured: a lone "TITLE: t" stays an answer.
 */
const CALL_MARKERS = ['THOUGHT:', 'ACTION', 'ANSWER:'];
const MARKERS = [...CALL_MARKERS, 'OBSERVATION:', 'TITLE:', 'SUGGESTIONS:'];

/** Begins or ends the code in markdown. */
const FENCE_LINE = /^(js|```\w*)$/;

const startsWithAny = (line: string, markers: string[]) => markers.some(marker => line.trim().startsWith(marker));

/**
 * Reads a reply in which lines such as "THOUGHT: …" begin its parts. An action wins over an answer. A reply without
 * any part is an answer.
 */
export function parseStylingReply(text: string): ParsedResponse {
  if (!text) {
    return {answer: ''};
  }
  let lines = text.split('\n');
  if (!lines.some(line => startsWithAny(line, CALL_MARKERS))) {
    lines = `ANSWER: ${text}`.split('\n');
  }

  let title: string | undefined;
  let thought: string | undefined;
  let action: string | undefined;
  let answer: string | undefined;
  let suggestions: string[] | undefined;
  let index = 0;
  const takeUntilMarker = (): string[] => {
    const start = index;
    while (index < lines.length && !startsWithAny(lines[index], MARKERS)) {
      index++;
    }
    return lines.slice(start, index);
  };
  while (index < lines.length) {
    const line = lines[index++].trim();
    const rest = line.slice(line.indexOf(':') + 1).trim();
    // The first thought that isn't empty is kept; the plain lines of a later one match no branch
    // and are skipped.
    if (line.startsWith('THOUGHT:') && !thought) {
      thought = [rest, ...takeUntilMarker().map(each => each.trim())].filter(Boolean).join('\n');
    } else if (line.startsWith('TITLE:')) {
      title = rest;
    } else if (line.startsWith('ACTION') && !action) {
      action = takeAction();
    } else if (line.startsWith('ANSWER:') && !answer) {
      answer = [rest, ...takeUntilMarker()].join('\n').trim();
    } else if (line.startsWith('SUGGESTIONS:')) {
      suggestions = parseSuggestions(rest) ?? suggestions;
    }
  }

  function takeAction(): string {
    const code: string[] = [];
    while (index < lines.length && !startsWithAny(lines[index], MARKERS)) {
      const line = lines[index++];
      if (line.trim() === 'STOP') {
        break;
      }
      if (!FENCE_LINE.test(line.trim())) {
        code.push(line);
      }
    }
    // The loop only ends at a line that is just `STOP`, so `const data = 1; STOP` is cut to `const
    // data = 1;` here.
    return code.join('\n').replace(/STOP$/, '').replaceAll('```', '').replaceAll('``', '').trim();
  }

  if (action) {
    return {title, thought, action};
  }
  // For a line break followed by "TITLE: t", the added `ANSWER:` part is empty, so the whole text
  // is returned instead.
  return thought && !answer ? {title, thought} : {answer: answer || text, suggestions};
}

/** Undefined if the text isn't a JSON array of strings. */
export function parseSuggestions(text: string): string[] | undefined {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) && list.every(item => typeof item === 'string') ? list : undefined;
  } catch {
    return undefined;
  }
}
