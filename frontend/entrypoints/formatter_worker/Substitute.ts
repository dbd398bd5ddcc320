import {parse} from 'acorn';
import {DefinitionKind, type NameMapping} from '#models/formatter/FormatterActions.ts';
import {LANGUAGE} from './parseJavaScript.ts';
import {ScopeVariableAnalysis, type Use, type Variable} from './ScopeParser.ts';

interface Replacement {
  from: string;
  to: string;
  offset: number;
  isShorthandAssignmentProperty: boolean;
}

/**
 * Renames the free variables of an expression, except those that can't be reached. A variable that the expression itself
 * declares is renamed, too, if its name equals a new one. Throws where that is impossible, and for a text that does not
 * parse.
 */
export function substituteExpression(expression: string, nameMap: NameMapping): string {
  const replacements = findReplacements(expression, nameMap).sort((a, b) => a.offset - b.offset);
  let result = '';
  let last = 0;
  for (const {from, to, offset, isShorthandAssignmentProperty} of replacements) {
    result += expression.slice(last, offset) + (isShorthandAssignmentProperty ? `${from}: ${to}` : to);
    last = offset + from.length;
  }
  return result + expression.slice(last);
}

/** Empty if that is impossible, as for most texts that are still being typed. */
export function substituteIfPossible(expression: string, nameMap: NameMapping): string {
  try {
    return substituteExpression(expression, nameMap);
  } catch {
    return '';
  }
}

function findReplacements(expression: string, nameMap: NameMapping): Replacement[] {
  const program = parse(expression, {
    ...LANGUAGE,
    allowImportExportEverywhere: true,
    checkPrivateFields: false,
  });
  const analysis = new ScopeVariableAnalysis(program);
  analysis.run();
  const freeVariables = analysis.getFreeVariables();
  const usedNames = new Set(analysis.getAllNames());
  const newNames = new Set(nameMap.values());
  for (const name of newNames) {
    if (name) {
      usedNames.add(name);
    }
  }
  const makeName = (base: string) => {
    let number = 1;
    while (usedNames.has(`${base}_${number}`)) {
      number++;
    }
    usedNames.add(`${base}_${number}`);
    return `${base}_${number}`;
  };

  const replacements: Replacement[] = [];
  const replace = (uses: readonly Use[], from: string, to: string) => {
    for (const {offset, isShorthandAssignmentProperty} of uses) {
      replacements.push({from, to, offset, isShorthandAssignmentProperty});
    }
  };
  const renamed = new Set<Variable>();
  for (const [name, target] of nameMap) {
    const uses = freeVariables.get(name);
    if (!uses) {
      continue;
    }
    if (target === null) {
      // Evaluating the name says that it doesn't exist. It must not find another variable that is called so by now.
      if (newNames.has(name)) {
        replace(uses, name, makeName(name));
      }
      continue;
    }
    replace(uses, name, target);
    for (const binder of uses.flatMap(({scope}) => scope.findBinders(target))) {
      if (binder.definitionKind === DefinitionKind.Fixed) {
        throw new Error(`Cannot avoid capture of '${target}'`);
      }
      if (!renamed.has(binder)) {
        renamed.add(binder);
        replace(binder.uses, target, makeName(target));
      }
    }
  }
  return replacements;
}
