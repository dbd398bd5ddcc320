import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';

const EDGES: Record<string, number> = {from: 0, to: 100};

const percentOf = (key: string) => EDGES[key.trim().toLowerCase()] ?? parseFloat(key);

/** Allows for offsets being written with two digits. */
export const isSame = (percent: number, other: number): boolean => Math.abs(percent - other) < 0.006;

/** Moves a keyframe in the style sheet that defines it, so that the Styles pane shows the change, too. False if it isn't there. */
export async function moveInStyleSheet(node: DOMNode, name: string, from: number, to: number): Promise<boolean> {
  const cssModel = node.domModel().target().model(CSSModel);
  const styles = await cssModel?.getMatchedStyles(node.id);
  // Of several rules with the same name, the last one applies.
  const rule = styles?.keyframes().findLast(keyframes => keyframes.name().text === name);
  for (const keyframe of rule?.keyframes() ?? []) {
    const keys = keyframe.key().text.split(',');
    if (keys.some(key => isSame(percentOf(key), from * 100))) {
      const moved = keys.map(key => (isSame(percentOf(key), from * 100) ? `${+(to * 100).toFixed(2)}%` : key.trim()));
      await keyframe.setKeyText(moved.join(', '));
      // This makes the page apply the edited style sheet. Until then it would report the old offset.
      await cssModel?.getComputedStyle(node.id);
      return true;
    }
  }
  return false;
}

/** Moves a keyframe of an animation that was created by a script. */
export async function moveInAnimation(animation: RemoteObject, index: number, to: number): Promise<void> {
  await animation.callFunction(
    function (this: {effect: KeyframeEffect}, index: number, offset: number) {
      const keyframes = this.effect.getKeyframes();
      keyframes[index].offset = offset;
      this.effect.setKeyframes(keyframes as unknown as Keyframe[]);
    },
    [{value: index}, {value: to}],
  );
  animation.release();
}
