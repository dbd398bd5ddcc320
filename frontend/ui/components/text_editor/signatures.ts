/*
 * Finds the parameter lists of a function held in the runtime. A function with readable source is
 * parsed, a bound one is traced back to its target, and another native one is looked up by name in
 * the metadata. That lookup goes from cheap to costly: the name alone, then the receiver's class,
 * then a static method of the receiver, and last the prototype chain, for which code runs in the
 * app. Null means that nothing was found.
 */
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Signature} from '#models/javascript_metadata/NativeFunctions.ts';
import {parseParameters} from './parameters.ts';

type GetReceiver = () => Promise<RemoteObject | null>;

const NATIVE_CODE = '{ [native code] }';
/**
 * The text alone doesn't settle it: if the internal properties of a bound function are missing,
 * the search goes on by name.
 */
const BOUND_FUNCTION = `function () ${NATIVE_CODE}`;

/**
 * The parameter lists of a function, from its source or, for built-in functions, from a table. The receiver, on which
 * the function is called, is evaluated only if the result depends on it.
 */
export async function findSignatures(
  context: ExecutionContext,
  callee: RemoteObject,
  getReceiver: GetReceiver,
  calleeText?: string,
): Promise<Signature[] | null> {
  const {description} = callee;
  if (!description) {
    return null;
  }
  if (!description.endsWith(NATIVE_CODE)) {
    // A source that can't be read rejects the promise instead of giving null.
    return [parseParameters(description)];
  }
  const ofTarget = description === BOUND_FUNCTION ? await signaturesOfBoundFunction(context, callee) : null;
  if (ofTarget) {
    return ofTarget;
  }
  // An empty name counts as none, so the text of the call is used in its place.
  const name = nativeName(description) || calleeText;
  return name ? signaturesOfNativeFunction(context, name, getReceiver) : null;
}

const nativeName = (description: string): string | undefined => /^function ([^(]*)\(/.exec(description)?.[1];

async function signaturesOfBoundFunction(context: ExecutionContext, callee: RemoteObject): Promise<Signature[] | null> {
  const {internalProperties} = await callee.getOwnProperties(false);
  const find = (wanted: string) => internalProperties?.find(({name}) => name === wanted)?.value;
  const target = find('[[TargetFunction]]');
  const boundArguments = find('[[BoundArgs]]');
  const receiver = find('[[BoundThis]]');
  if (!target || !boundArguments || !receiver) {
    return null;
  }
  // The target may be bound as well; then each level removes its own arguments. The bound `this`
  // serves as the receiver, so `list.indexOf.bind(list, 1)` is looked up for an array, and of its
  // two parameters `fromIndex?` is left.
  const signatures = await findSignatures(context, target, async () => receiver);
  const bound = RemoteObject.arrayLength(boundArguments);
  return signatures?.map(signature => withoutFirst(signature, bound)) ?? null;
}

/** A rest parameter takes all that follows it, however many were bound. */
function withoutFirst(signature: Signature, count: number): Signature {
  const rest = signature.findIndex(parameter => parameter.startsWith('...'));
  // For `item, factor, ...rest` the rest parameter is at 2. With one bound argument the list
  // starts at 1, and with four it starts at 2 and keeps `...rest`.
  return signature.slice(rest >= 0 && rest < count ? rest : count);
}

async function signaturesOfNativeFunction(
  context: ExecutionContext,
  name: string,
  getReceiver: GetReceiver,
): Promise<Signature[] | null> {
  const {JavaScriptMetadataImpl} = await import('#models/javascript_metadata/JavaScriptMetadata.ts');
  const metadata = JavaScriptMetadataImpl.instance();
  // A name that is enough by itself, like `parseInt`, is settled before the receiver is evaluated.
  const unique = metadata.signaturesForNativeFunction(name);
  if (unique) {
    return unique;
  }
  const receiver = await getReceiver();
  if (!receiver) {
    return null;
  }
  const ofClass = receiver.className && metadata.signaturesForInstanceMethod(name, receiver.className);
  if (ofClass) {
    return ofClass;
  }
  // For static methods the receiver is the constructor itself: `UTC` called on `Date` is looked up
  // under the name in its description.
  if (receiver.type === 'function' && receiver.description?.endsWith(NATIVE_CODE)) {
    const constructorName = nativeName(receiver.description);
    const ofConstructor = constructorName && metadata.signaturesForStaticMethod(name, constructorName);
    if (ofConstructor) {
      return ofConstructor;
    }
  }
  // The nearest class comes first, so an overriding method wins over the one it replaces.
  // `list.hasOwnProperty` is found at `Object`.
  for (const className of await classNames(context, receiver)) {
    const signatures = metadata.signaturesForInstanceMethod(name, className);
    if (signatures) {
      return signatures;
    }
  }
  return null;
}

/**
 * For these the chain is known, so the app needn't be asked.
 */
const classesOfPrimitives: Readonly<Record<string, string[]>> = {
  number: ['Number', 'Object'],
  string: ['String', 'Object'],
  symbol: ['Symbol', 'Object'],
  bigint: ['BigInt', 'Object'],
  boolean: ['Boolean', 'Object'],
  undefined: [],
};

/** Runs in the app. */
const COLLECT_CLASS_NAMES = `function(object) {
  const names = [];
  for (let link = object; link; link = Object.getPrototypeOf(link)) {
    if (typeof link === 'object' && link.constructor && link.constructor.name) {
      names.push(link.constructor.name);
    }
  }
  return names;
}`;

/** The object's class and those that it inherits from. */
async function classNames(context: ExecutionContext, object: RemoteObject): Promise<string[]> {
  // The type of null is `object`, so the table below wouldn't catch it.
  if (object.subtype === 'null') {
    return [];
  }
  if (Object.hasOwn(classesOfPrimitives, object.type)) {
    return classesOfPrimitives[object.type];
  }
  // Reading `constructor` may run a getter. One with side effects makes the call fail, which
  // leaves no class names.
  const result = await context.callFunctionOn({
    functionDeclaration: asInspectorScript(COLLECT_CLASS_NAMES),
    arguments: [RemoteObject.toCallArgument(object)],
    returnByValue: true,
    userGesture: false,
    awaitPromise: false,
    throwOnSideEffect: true,
  });
  const names = 'error' in result || result.exceptionDetails ? null : result.object.value;
  return Array.isArray(names) ? names : [];
}
