import type {RealNode} from './real/launch.mjs';

/** Whether a real target can replace the text of running scripts. Newer engines can't. */
export async function canEditScripts({send}: Pick<RealNode, 'send'>): Promise<boolean> {
  await Promise.all([send('Runtime.enable'), send('Debugger.enable')]);
  const {scriptId} = await send('Runtime.compileScript', {expression: '1', sourceURL: '', persistScript: true});
  const edit = send('Debugger.setScriptSource', {scriptId, scriptSource: '2', dryRun: true});
  const canEdit = await edit.then(
    () => true,
    () => false,
  );
  await send('Debugger.disable');
  return canEdit;
}
