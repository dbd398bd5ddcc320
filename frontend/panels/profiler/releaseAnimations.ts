import {AnimationModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The animation model keeps animations and their nodes alive. They must not appear in a capture. */
export async function releaseAnimations(target: Target): Promise<void> {
  // Only pages in a browser have such a model; elsewhere it isn't even registered.
  const model = target.models().get(AnimationModel.modelName) as AnimationModel | undefined;
  await model?.releaseAllAnimations();
}
