import {AnimationModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The animation model keeps animations that have ended, and all that they refer to. They must not appear in a capture. */
export async function releaseAnimations(target: Target): Promise<void> {
  // Only pages in a browser have such a model; elsewhere it isn't even registered.
  const model = target.models().get(AnimationModel.modelName) as AnimationModel | undefined;
  await model?.releaseAllAnimations();
}
