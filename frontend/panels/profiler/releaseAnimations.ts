import {AnimationModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** A page that is asked for its animations keeps them, and their nodes, alive. A capture shall not show those. */
export async function releaseAnimations(target: Target): Promise<void> {
  // Only pages in a browser have such a model; elsewhere it isn't even registered.
  const model = target.models().get(AnimationModel.modelName) as AnimationModel | undefined;
  await model?.releaseAllAnimations();
}
