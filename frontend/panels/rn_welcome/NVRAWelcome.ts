/*
 * Draws the welcome tab from one pairing state: the address, token, QR code and connected apps. In
 * a browser it can also move on to an app that connects. Each showing starts without a state,
 * loads one, and loads again whenever followState signals. Loads and token updates meet in #take,
 * which drops outdated answers, stores the state and redraws. #render derives the whole card from
 * the private fields, so handlers change a field and then redraw. Unsubmitted token text is
 * reported to keepWelcomePage, which holds back the move to an app.
 */
import {websiteAddress} from '#core/common/resources/website.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {ReactNativeApplicationModel} from '#core/sdk/ids.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, live, nothing, render, svg, type TemplateResult} from '#ui/lit/lit.ts';
import {isWelcomePageKept, keepWelcomePage} from './forward/keepWelcomePage.ts';
import {isWelcomePage} from './forward/noAppHint.ts';
import {
  addressOfApp,
  type ConnectedApp,
  desktopBridge,
  distinctNameOf,
  followState,
  loadPairingState,
  ownToken,
  type PairingState,
  pairingConfiguration,
  reporterAddress,
} from './PairingState.ts';
import styles from './rnWelcome.css?inline';

/**
 * Milliseconds for which a button shows a result before its usual label returns.
 */
const CONFIRMATION_TIME = 1600;
const COPY = '复制连接配置';
const UPDATE = '更新凭证';

/**
 * Created by the first call of instance() and then reused, so fields that wasShown doesn't reset,
 * such as the request numbers, carry over from one showing to the next.
 */
let welcomeInstance: NVRAWelcome | undefined;

/** An app tells it some time after it has connected. */
function isProfilingBuild(): boolean {
  return TargetManager.instance()
    .models(ReactNativeApplicationModel)
    .some(model => model.metadataCached?.unstable_isProfilingBuild);
}

/** The first tab: shows how to connect an app, and which apps are connected. */
export class NVRAWelcome extends VBox implements SDKModelObserver<ReactNativeApplicationModel> {
  /** Null while loading. */
  #state: PairingState | null = null;
  /** In a browser, the address of the QR code. It changes with the content, or the browser would keep the old image. */
  #codeAddress = '/pairing.svg';
  /**
   * The configuration for which the current image address was chosen; undefined until the first
   * answer.
   */
  #codeContent?: string;
  /**
   * Number of the latest request. #lastAnswered is the highest number whose answer was shown, so
   * it can't exceed this one.
   */
  #lastRequest = 0;
  #lastAnswered = 0;
  /**
   * Set while the tab is shown; calling it ends the subscription made by followState.
   */
  #removeStateListener?: () => void;
  /** Text in the token field that was not submitted yet. */
  #typedToken: string | null = null;
  /** Whether no app was connected at first. */
  #hasWaited = false;
  #copyLabel = COPY;
  #updateLabel = UPDATE;
  #feedback = '';
  #isOpeningWebsite = false;
  #isOpeningEnvironment = false;
  /**
   * Pending label resets by button, so that a new result can cancel the reset of the one before
   * it.
   */
  readonly #labelTimers = new Map<string, ReturnType<typeof setTimeout>>();

  constructor() {
    super(true, true);
    this.registerRequiredCSS(styles);
    // Not tied to showing or hiding, so models added while the tab is hidden are enabled too.
    TargetManager.instance().observeModels(ReactNativeApplicationModel, this);
  }

  static instance(): NVRAWelcome {
    welcomeInstance ??= new NVRAWelcome();
    return welcomeInstance;
  }

  override wasShown(): void {
    super.wasShown();
    // Drops what an earlier showing left, so that the first draw has the loading text instead of
    // an old address or list.
    this.#state = null;
    this.#hasWaited = false;
    this.#setTypedToken(null);
    this.#feedback = '';
    this.#render();
    void this.#load();
    // A subscription left from before would otherwise go on beside the new one and load everything
    // twice.
    this.#removeStateListener?.();
    // The pushed state has neither the token nor the QR code, so it is only the signal to read both again.
    this.#removeStateListener = followState(() => void this.#load());
    // Checked once for each showing: an app whose metadata hasn't arrived yet counts as no
    // profiling build, and the drawer opens.
    if (!isProfilingBuild() && ViewManager.instance().hasViewsForLocation('drawer-view')) {
      InspectorView.instance().showDrawer({focus: true, hasTargetDrawer: false});
    }
  }

  override willHide(): void {
    this.#removeStateListener?.();
    this.#removeStateListener = undefined;
    // Discards the unsubmitted text and with it the reason to keep the page, which would otherwise
    // outlast the hidden tab.
    this.#setTypedToken(null);
    super.willHide();
  }

  modelAdded(model: ReactNativeApplicationModel): void {
    model.ensureEnabled();
  }

  modelRemoved(): void {}

  async #load(): Promise<void> {
    // A failed read arrives as the state 'unavailable' and not as a rejection, which is why
    // callers need no error handling for it.
    await this.#take(loadPairingState());
  }

  /** Shows the result, unless that of a later request has already arrived. */
  async #take(answer: Promise<PairingState>): Promise<void> {
    // Taken before the wait, so the number gives the order of the requests, not of the answers. If
    // request 2 is answered first, #lastAnswered becomes 2, and the late answer to request 1 is
    // dropped because 1 > 2 is false.
    const request = ++this.#lastRequest;
    const state = await answer;
    if (request > this.#lastAnswered) {
      this.#lastAnswered = request;
      const content = pairingConfiguration(state);
      // On the first answer #codeContent is undefined, so the content is compared with itself and
      // the plain address stays. If request 5 then brings another token or endpoint, the address
      // becomes /pairing.svg?5 and the browser fetches the image again.
      if (content !== (this.#codeContent ?? content)) {
        this.#codeAddress = `/pairing.svg?${request}`;
      }
      this.#codeContent = content;
      this.#state = state;
      this.#render();
      const [app] = connectedIn(state);
      // Only an answer that lists runtimes, none of them connected, counts as waiting; a failed
      // read has no list. An app that was connected from the start therefore doesn't replace the
      // page.
      this.#hasWaited ||= state.runtimes !== undefined && !app;
      // If the server withholds the token and this page's own address has none either, the app's
      // page would be opened without one. The user has to enter it and follow the link instead.
      const mayConnect = !isTokenWithheld(state) || ownToken() !== '';
      const mayLeave = isWelcomePage() && !isWelcomePageKept();
      if (this.#hasWaited && app && mayConnect && !desktopBridge().getState && mayLeave) {
        // The page may live on for a while, and comes back as it is now if the user goes back.
        this.#hasWaited = false;
        // #addressOf reads #state, so this has to come after the new state is stored.
        location.assign(this.#addressOf(app));
      }
    }
  }

  /** Where the server doesn't tell the token, the user may enter it. */
  #addressOf(app: ConnectedApp): string {
    const isWithheld = this.#state && isTokenWithheld(this.#state);
    // An emptied field is '' and not null; || makes it fall back to this page's own token as well.
    // Where the server tells the token or needs none, the address gets no token.
    return addressOfApp(app, isWithheld ? this.#typedToken || ownToken() : '');
  }

  async #openWebsite(event: Event): Promise<void> {
    const bridge = desktopBridge();
    if (!bridge.openWebsite) {
      return;
    }
    // Without the bridge the link opens by its own href. With it, the default is cancelled before
    // the busy check, or a second click during the wait would still follow the link.
    event.preventDefault();
    if (this.#isOpeningWebsite) {
      return;
    }
    this.#isOpeningWebsite = true;
    this.#say('正在打开浏览器…');
    try {
      await bridge.openWebsite();
      this.#feedback = '已请求在默认浏览器中打开官网。';
    } catch {
      this.#feedback = `未能打开浏览器，请重试，或在浏览器中访问 ${websiteAddress()}`;
    }
    this.#isOpeningWebsite = false;
    this.#render();
  }

  async #copyConfiguration(): Promise<void> {
    const state = this.#state;
    // Without an address there is nothing to connect to: JSON.stringify would leave the undefined
    // endpoint out of the copied text.
    if (!state || !reporterAddress(state)) {
      return;
    }
    // pairingConfiguration would write a withheld token as an empty string, so the user gets an
    // explanation instead of a configuration that can't work.
    if (isTokenWithheld(state)) {
      this.#say('连接凭证仅在运行调试服务的电脑上可见，请在该电脑上复制连接配置。');
      return;
    }
    const configuration = pairingConfiguration(state);
    try {
      await InspectorFrontendHostInstance.copyText(configuration);
      this.#confirm('copy', '已复制连接配置');
    } catch {
      this.#confirm('copy', '复制失败，请重试');
    }
  }

  async #updateToken(): Promise<void> {
    // Typed text wins even if it is empty: clearing the field leads to the message below, not to
    // sending the stored token again.
    const token = this.#typedToken ?? this.#state?.pairingToken ?? '';
    if (!this.#state?.requirePairing) {
      return;
    }
    if (!token.trim()) {
      this.#say('连接凭证不能为空。');
      return;
    }
    try {
      const {setPairingToken} = desktopBridge();
      if (!setPairingToken) {
        // Caught below, so that a browser shows the same failure label as a change that was
        // refused.
        throw new Error('Only the desktop program can change the token');
      }
      const answer = setPairingToken(token);
      // Waits for success before touching the field, so a failed update leaves the typed text in
      // place.
      await answer;
      // The user may have typed on during the wait; newer text stays and still counts as
      // unsubmitted.
      if (this.#typedToken === token) {
        this.#setTypedToken(null);
      }
      // The answer gets its number only now, which is higher than that of any load already under
      // way. A load that read the old token and arrives later is therefore dropped.
      await this.#take(answer);
      this.#confirm('update', '凭证已更新');
    } catch {
      this.#confirm('update', '更新失败，请重试');
    }
  }

  async #openEnvironment(): Promise<void> {
    this.#isOpeningEnvironment = true;
    // Clears the old message, and by redrawing also disables the button while the bridge works.
    this.#say('');
    try {
      await desktopBridge().openEnvironment?.();
    } catch {
      this.#feedback = '无法打开环境变量设置，请重试。';
    }
    this.#isOpeningEnvironment = false;
    this.#render();
  }

  #say(feedback: string): void {
    this.#feedback = feedback;
    this.#render();
  }

  /** Shows the result on the button itself for a moment. */
  #confirm(button: 'copy' | 'update', text: string): void {
    const setLabel = (label: string) => {
      if (button === 'copy') {
        this.#copyLabel = label;
      } else {
        this.#updateLabel = label;
      }
      this.#render();
    };
    // An earlier reset would cut the new text short: if the second result came 1000 ms after the
    // first, it would vanish after 600 ms instead of 1600.
    clearTimeout(this.#labelTimers.get(button));
    this.#labelTimers.set(
      button,
      setTimeout(() => setLabel(button === 'copy' ? COPY : UPDATE), CONFIRMATION_TIME),
    );
    setLabel(text);
  }

  #render(): void {
    const state = this.#state;
    const hasBridge = Boolean(desktopBridge().getState);
    // While loading, the state is null and counts as available, so the header says that it waits
    // and doesn't report a failure.
    const isAvailable = state?.status !== 'unavailable';
    // Only an explicit false means local; a missing value is shown as a service for the local
    // network.
    const isLocal = state?.lanAvailable === false;
    const connectedApps = connectedIn(state);
    const connectedCount = connectedApps.length;
    render(
      html`
        <main class="nvra-card" aria-labelledby="nvra-title">
          ${this.#renderHeader(isAvailable, connectedCount)}
          <section class="nvra-content">
            <figure class="nvra-qr">
              <img src=${state?.qr ?? (hasBridge ? nothing : this.#codeAddress)} width="148" height="148" alt="Tavrin云服调试服务连接二维码" />
              <figcaption>使用 App 扫码快速连接</figcaption>
            </figure>
            ${this.#renderFields()}
          </section>
          <div class="nvra-feedback" role="status" aria-live="polite" ?hidden=${!this.#feedback}>${this.#feedback}</div>
          <footer class="nvra-footer">
            <strong>${!isAvailable ? '调试服务不可用' : isLocal ? '本机调试服务运行中' : '局域网调试服务运行中'}</strong>
            <span
              >${
                !connectedCount
                  ? connectionHint(isLocal)
                  : hasBridge
                    ? `${connectedCount} 个应用已连接，可从“运行时”菜单切换`
                    : connectedApps.map(
                        app =>
                          html`<a class="nvra-app" href=${this.#addressOf(app)}>打开 ${distinctNameOf(app, connectedApps)}</a>`,
                      )
              }</span
            >
          </footer>
        </main>`,
      this.contentElement,
      {host: this},
    );
  }

  #renderHeader(isAvailable: boolean, connectedCount: number): TemplateResult {
    // The first part completes a class name, such as nvra-waiting. An unavailable service takes
    // precedence over the number of apps.
    const [kind, text] = !isAvailable
      ? ['unavailable', '调试服务暂不可用']
      : connectedCount
        ? ['connected', `已连接 ${connectedCount} 个应用`]
        : ['waiting', '等待应用连接'];
    // With nothing, lit removes both attributes when no request is running.
    const busy = this.#isOpeningWebsite ? 'true' : nothing;
    return html`
      <header class="nvra-header">
        ${mark}
        <div class="nvra-intro">
          <div class="nvra-status nvra-${kind}"><span class="nvra-dot"></span>${text}</div>
          <div class="nvra-heading">
            <h1 id="nvra-title">Tavrin开发助手</h1>
            <span class="nvra-subtitle">Tavrin小程序 / 小游戏开发</span>
            <a
              class="nvra-website"
              href=${websiteAddress()}
              target="_blank"
              rel="noopener noreferrer"
              aria-label="访问Tavrin官网（在浏览器中打开）"
              aria-disabled=${busy}
              aria-busy=${busy}
              @click=${this.#openWebsite}
              >访问官网<rorezuvu-icon name="open-externally"></rorezuvu-icon
            ></a>
          </div>
          <div class="nvra-description">
            <p>连接应用，统一查看日志、网络请求与实时通信数据。</p>
            <div class="nvra-chips" role="group" aria-label="支持的调试能力">
              <span>Console</span><span>Network</span><span>WebSocket</span>
            </div>
          </div>
        </div>
      </header>`;
  }

  #renderFields(): TemplateResult {
    const state = this.#state;
    const requiresPairing = Boolean(state?.requirePairing);
    // Text being typed goes before the stored token, so the redraws caused by polling don't
    // overwrite it.
    const token = requiresPairing ? (this.#typedToken ?? state?.pairingToken ?? '') : '无需 Token';
    return html`
      <div class="nvra-fields">
        <div class="nvra-field">
          <span class="nvra-label">服务地址</span>
          <code class="nvra-address">${reporterAddress(state) ?? '正在获取服务地址…'}</code>
        </div>
        <div class="nvra-field">
          <label class="nvra-label" for="nvra-token">连接凭证</label>
          <input
            id="nvra-token"
            autocomplete="off"
            spellcheck="false"
            placeholder=${state && isTokenWithheld(state) ? '请填入服务电脑上显示的凭证' : nothing}
            .value=${live(token)}
            ?disabled=${!requiresPairing}
            @input=${this.#tokenTyped}
          />
        </div>
        <div class="nvra-buttons">
          <rorezuvu-button .variant=${'primary'} @click=${this.#copyConfiguration}>${this.#copyLabel}</rorezuvu-button>
          <rorezuvu-button .variant=${'outlined'} .disabled=${!requiresPairing} @click=${this.#updateToken}
            >${this.#updateLabel}</rorezuvu-button
          >
          ${
            desktopBridge().openEnvironment
              ? html`<rorezuvu-button
                  .variant=${'outlined'}
                  .disabled=${this.#isOpeningEnvironment}
                  @click=${this.#openEnvironment}
                  >设置系统环境变量</rorezuvu-button
                >`
              : nothing
          }
        </div>
        <ol class="nvra-guide">
          <li>打开设置</li>
          <li>进入 RorEzuvu</li>
          <li>扫码并开启</li>
        </ol>
      </div>`;
  }

  #tokenTyped(event: Event): void {
    // Stored before the redraw in #say, which writes #typedToken back into the input. In the other
    // order the redraw would undo the keystroke.
    this.#setTypedToken((event.target as HTMLInputElement).value);
    this.#say('');
  }

  #setTypedToken(token: string | null): void {
    this.#typedToken = token;
    // Text equal to the stored token is no reason to keep the page. An unknown token counts as '',
    // so typing a letter and deleting it again releases the page.
    keepWelcomePage('token', token !== null && token !== (this.#state?.pairingToken ?? ''));
  }
}

/**
 * Gives an empty list for a null state or one without runtimes, so callers can count and
 * destructure without checks.
 */
const connectedIn = (state: PairingState | null): ConnectedApp[] =>
  state?.runtimes?.filter(({connected}) => connected) ?? [];

/**
 * Only undefined means withheld; an empty string counts as a token that was told.
 */
function isTokenWithheld({requirePairing, pairingToken}: PairingState): boolean {
  return Boolean(requirePairing) && pairingToken === undefined;
}

function connectionHint(isLocal: boolean): string {
  if (isLocal) {
    return '当前仅本机上的应用可以连接';
  }
  return navigator.userAgent.includes('Windows')
    ? '如手机无法连接，请在 Windows 防火墙中允许本应用访问专用网络'
    : '连接信息仅在当前局域网内传输';
}

/**
 * Has no changing parts, so one template serves all draws. The inner svg tag makes lit create the
 * paths as SVG elements.
 */
const mark = html`<svg class="nvra-mark" viewBox="0 0 48 48" aria-hidden="true">
  ${svg`<path d="M12 6h24a8 8 0 0 1 8 8v14a8 8 0 0 1-8 8H24l-9.2 6.9A1.1 1.1 0 0 1 13 42v-6h-1a8 8 0 0 1-8-8V14a8 8 0 0 1 8-8Z" />
  <path class="nvra-mark-lines" d="m17 16-5 5 5 5M31 16l5 5-5 5M27 14l-6 14" />`}
</svg>`;
