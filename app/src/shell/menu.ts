/*
 * Turns a server state into the program's menus. `buildMenu` gets unambiguous app names from
 * `namesOf` and joins them with connection, compatibility and plugin version in `labelOf`. The
 * result is a snapshot: labels, check marks and enabled flags are fixed when it is built, so a
 * change of runtimes, active runtime or demo shows only in a newly built menu. Clicks go back to
 * the shell.
 */
import type {Menu, MenuItem} from '../host/ShellHost.ts';
import {textOf} from '../server/json/values.ts';
import type {ServerState} from '../server/RorEzuvuServer.ts';
import type {Runtime} from '../server/runtimes.ts';
import type {Shell} from './Shell.ts';

/**
 * One object shared by several menus, so it must not be altered for one of them.
 */
const LINE: MenuItem = {type: 'separator'};

/**
 * A missing runtime and an empty version both give the "unknown" text.
 */
export function versionLabel(runtime: Runtime | undefined): string {
  const version = runtime?.compatibility.reporterVersion;
  return version ? `插件 v${version}` : '插件版本未知';
}

/**
 * The apps' names by their ids. If several devices run the same app, its name is followed by the device's name, or by the
 * app's id if the devices have the same name too.
 */
export function namesOf(runtimes: readonly Runtime[]): Map<string, string> {
  // Each runtime offers a short and a longer name, in order of preference. "Shop" on "Pixel"
  // offers "Shop" and "Shop（Pixel）"; without a device name the id takes its place.
  const candidates = runtimes.map(({runtimeId, appName, deviceName}) => [
    `${appName}`,
    `${appName}（${textOf(deviceName) || runtimeId}）`,
  ]);
  // Short and long names are counted together, so an app whose plain name equals another's long
  // name can't be confused with it. Two "Shop" on "Pixel" and "Tablet" count "Shop" twice and each
  // long name once, so the long names win. If both run on "Pixel", no candidate is unique and the
  // id is used.
  const uses = new Map<string, number>();
  for (const name of candidates.flat()) {
    uses.set(name, (uses.get(name) ?? 0) + 1);
  }
  return new Map(
    runtimes.map(({runtimeId, appName}, index) => [
      runtimeId,
      candidates[index].find(name => uses.get(name) === 1) ?? `${appName}（${runtimeId}）`,
    ]),
  );
}

/** The program's menus for the apps that the state lists. */
export function buildMenu(shell: Shell, state: ServerState): Menu[] {
  // Read once for the whole menu, so that starting and stopping the demo are never both enabled.
  const isDemoRunning = shell.demoRuntime !== undefined;
  const names = namesOf(state.runtimes);
  return [
    {
      label: 'Tavrin开发助手',
      items: [
        {label: '欢迎页', accelerator: 'CmdOrCtrl+Shift+H', click: () => shell.attempt(shell.openWelcome())},
        {label: '系统环境变量…', accelerator: 'CmdOrCtrl+,', click: () => shell.attempt(shell.openEnvironmentWindow())},
        LINE,
        {label: '退出Tavrin开发助手', role: 'quit'},
      ],
    },
    {
      label: '编辑',
      items: [
        {label: '撤销', role: 'undo'},
        {label: '重做', role: 'redo'},
        LINE,
        {label: '剪切', role: 'cut'},
        {label: '复制', role: 'copy'},
        {label: '粘贴', role: 'paste'},
        LINE,
        {label: '全选', role: 'selectAll'},
      ],
    },
    {
      label: '运行时',
      items: state.runtimes.length
        ? state.runtimes.map(runtime => ({
            type: 'radio',
            label: labelOf(runtime, names.get(runtime.runtimeId)!),
            enabled: runtime.connected,
            checked: runtime.runtimeId === shell.activeRuntimeId,
            click: () => shell.attempt(shell.openRuntime(runtime.runtimeId)),
          }))
        : [{label: '暂无已连接应用', enabled: false}],
    },
    {
      label: '演示',
      items: [
        {
          label: isDemoRunning ? '演示正在运行' : '启动演示运行时',
          accelerator: 'CmdOrCtrl+Shift+D',
          enabled: !isDemoRunning,
          click: () => shell.startDemo(),
        },
        {label: '生成示例数据', enabled: isDemoRunning, click: () => shell.demoRuntime?.generateSample()},
        {label: '停止演示运行时', enabled: isDemoRunning, click: () => shell.stopDemo()},
      ],
    },
    {
      label: '视图',
      items: [
        {label: '重新加载', role: 'reload'},
        {label: '切换开发者工具', role: 'toggleInspector'},
        LINE,
        {label: '重置缩放', role: 'resetZoom'},
        {label: '放大', role: 'zoomIn'},
        {label: '缩小', role: 'zoomOut'},
        {label: '切换全屏', role: 'toggleFullScreen'},
      ],
    },
    {label: '帮助', items: [{label: '检查更新…', click: () => void shell.updater.check()}]},
  ];
}

/**
 * A connected, compatible "Shop" with plugin 1.2 becomes "● ✓ Shop · 插件 v1.2". Every status other
 * than "compatible" shows the warning sign.
 */
function labelOf(runtime: Runtime, name: string): string {
  const connection = runtime.connected ? '●' : '○';
  const compatibility = runtime.compatibility.status === 'compatible' ? '✓' : '⚠';
  return `${connection} ${compatibility} ${name} · ${versionLabel(runtime)}`;
}
