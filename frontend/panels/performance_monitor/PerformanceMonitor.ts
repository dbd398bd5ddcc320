/*
 * Samples the primary page's metrics at a fixed interval and redraws the charts on every animation
 * frame, so that they glide between samples. Being shown, or getting a model while shown, runs
 * #start, which builds charts and colours, listens for theme and suspension changes and begins
 * polling unless targets are suspended; #stop ends this. #poll appends to the sample list that
 * #draw reads, and passes the values to the control pane. The pane in turn decides which charts
 * are shown, and thereby the canvas height.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {PerformanceMetricsModel} from '#core/sdk/profiling/PerformanceMetricsModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ControlPane} from './ControlPane.ts';
import {CHART_HEIGHT, type Frame, MetricChart, type Sample} from './MetricChart.ts';
import {keyMetric} from './metricGroups.ts';
import styles from './performanceMonitor.css?inline';

const UIStrings = {
  graphsDisplayingARealtimeViewOf: 'Graphs displaying a real-time view of performance metrics',
  paused: 'Paused',
} as const;
const str_ = i18n.registerUIStrings('panels/performance_monitor/PerformanceMonitor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const PIXELS_PER_MS = 10 / 1000;
/** The strip above the charts, for the times. */
const SCALE_HEIGHT = 16;

/** Polls the page's metrics while it is on screen, and draws them as charts that move to the left. */
export class PerformanceMonitorImpl extends HBox implements SDKModelObserver<PerformanceMetricsModel> {
  readonly #pollInterval: number;
  readonly #controlPane: ControlPane;
  readonly #canvas: HTMLCanvasElement;
  #charts: MetricChart[] = [];
  #colors: Frame['colors'] = {background: '', grid: '', faint: '', text: ''};
  #samples: Sample[] = [];
  #model: PerformanceMetricsModel | null = null;
  /** 0 while nothing is polled. */
  #pollTimer = 0;
  #animationFrame = 0;
  /** In CSS pixels. */
  #width = 0;

  constructor(pollInterval = 500) {
    super(true);
    this.#pollInterval = pollInterval;
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('performance.monitor').track({resize: true})}`);
    this.contentElement.classList.add('perfmon-pane');
    this.#controlPane = new ControlPane(this.contentElement);
    const container = this.contentElement.createChild('div', 'perfmon-chart-container');
    this.#canvas = container.createChild('canvas');
    this.#canvas.tabIndex = -1;
    ARIAUtils.setLabel(this.#canvas, i18nString(UIStrings.graphsDisplayingARealtimeViewOf));
    this.contentElement.createChild('div', 'perfmon-chart-suspend-overlay fill').createChild('div').textContent =
      i18nString(UIStrings.paused);
    this.#controlPane.addEventListener('MetricChanged', () => this.#resizeCanvas());
    PerformanceMetricsModel.ensureRegistered();
    TargetManager.instance().observeModels(PerformanceMetricsModel, this);
  }

  /**
   * The old model is stopped before it is replaced, because #stop acts on the current #model.
   * While the panel is hidden the model is only stored, and wasShown starts it later.
   */
  modelAdded(model: PerformanceMetricsModel): void {
    if (model.target() === TargetManager.instance().primaryPageTarget()) {
      if (this.isShowing()) {
        this.#stop();
      }
      this.#model = model;
      if (this.isShowing()) {
        this.#start();
      }
    }
  }

  modelRemoved(model: PerformanceMetricsModel): void {
    if (model === this.#model) {
      // Has to happen before the field is cleared, as #stop does nothing without a model.
      if (this.isShowing()) {
        this.#stop();
      }
      this.#model = null;
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#start();
  }

  override willHide(): void {
    this.#stop();
    super.willHide();
  }

  /**
   * Does nothing without a model; if one arrives while the panel is showing, modelAdded calls this
   * again.
   */
  #start(): void {
    if (this.#model) {
      this.#applyTheme();
      ThemeSupport.instance().addEventListener('themechange', this.#applyTheme);
      TargetManager.instance().addEventListener('SuspendStateChanged', this.#suspendStateChanged, this);
      void this.#model.enable();
      // Called directly to take up the present state, since the listener only hears of later
      // changes.
      this.#suspendStateChanged();
    }
  }

  #stop(): void {
    if (this.#model) {
      ThemeSupport.instance().removeEventListener('themechange', this.#applyTheme);
      TargetManager.instance().removeEventListener('SuspendStateChanged', this.#suspendStateChanged, this);
      this.#stopPolling();
      void this.#model.disable();
    }
  }

  /**
   * An arrow function in a field, so that adding and removing the listener pass the same function.
   * The new charts have no smoothed maximum yet, so after a theme change their scales start right
   * at the target.
   */
  readonly #applyTheme = (): void => {
    const theme = ThemeSupport.instance();
    this.#controlPane.instantiateMetricData();
    this.#charts = this.#controlPane.charts().map(group => new MetricChart(group));
    this.#colors = {
      background: theme.getComputedValue('--sys-color-app-base-container'),
      grid: theme.getComputedValue('--sys-color-divider'),
      faint: theme.getComputedValue('--color-background-inverted-opacity-2'),
      text: theme.getComputedValue('--color-background-inverted-opacity-50'),
    };
  };

  #suspendStateChanged(): void {
    const isSuspended = TargetManager.instance().allTargetsSuspended();
    this.contentElement.classList.toggle('suspended', isSuspended);
    if (isSuspended) {
      this.#stopPolling();
    } else {
      this.#startPolling();
    }
  }

  /**
   * Stopping first leaves a single timer and a single frame loop, however often this is called.
   */
  #startPolling(): void {
    this.#stopPolling();
    this.#pollTimer = window.setInterval(() => void this.#poll(), this.#pollInterval);
    this.#resizeCanvas();
    const animate = (): void => {
      this.#draw();
      this.#animationFrame = requestAnimationFrame(animate);
    };
    animate();
  }

  /**
   * Dropping the samples makes the charts begin empty after a pause instead of drawing a line
   * across it.
   */
  #stopPolling(): void {
    clearInterval(this.#pollTimer);
    cancelAnimationFrame(this.#animationFrame);
    this.#pollTimer = 0;
    this.#samples = [];
  }

  async #poll(): Promise<void> {
    // The timer's id identifies the polling run. If polling stops or restarts during the request,
    // the ids differ and the late answer is dropped.
    const timer = this.#pollTimer;
    const sample = await this.#model?.requestMetrics();
    // A failed request gives no metrics.
    if (!sample?.metrics.size || timer !== this.#pollTimer) {
      return;
    }
    this.#samples.push(sample);
    // Twice the number of samples that fit the width. At 600 pixels and 500 ms that is 60,000 /
    // 500 * 2 = 240. The list may grow to 480, and the next sample cuts it back to the newest 240,
    // so the array isn't shifted on every poll.
    const kept = Math.ceil((this.#width / PIXELS_PER_MS / this.#pollInterval) * 2);
    if (this.#samples.length > 2 * kept) {
      this.#samples.splice(0, this.#samples.length - kept);
    }
    this.#controlPane.updateMetrics(sample.metrics);
  }

  override onResize(): void {
    super.onResize();
    this.#resizeCanvas();
  }

  #shownCharts(): MetricChart[] {
    return this.#charts.filter(({group}) => this.#controlPane.isActive(keyMetric(group)));
  }

  /**
   * The height is rounded up to whole device pixels and the CSS height derived from that, so the
   * two agree. At a ratio of 1.25 one chart needs 106 * 1.25 = 132.5, which gives 133 device
   * pixels and 106.4 CSS pixels.
   */
  #resizeCanvas(): void {
    const ratio = window.devicePixelRatio;
    const height = Math.ceil((SCALE_HEIGHT + CHART_HEIGHT * this.#shownCharts().length) * ratio);
    this.#canvas.style.height = `${height / ratio}px`;
    // Read after the height is set, so that the width belongs to the new layout.
    this.#width = this.#canvas.offsetWidth;
    this.#canvas.width = Math.round(this.#width * ratio);
    this.#canvas.height = height;
    // Setting a canvas's size erases it, so it is painted again without waiting for the next
    // frame.
    this.#draw();
  }

  #draw(): void {
    const context = this.#canvas.getContext('2d')!;
    // The right edge lags one poll interval behind the present. At 500 ms a sample stamped now
    // lies 5 pixels beyond that edge and slides into view while the next one is awaited.
    const frame: Frame = {
      context,
      width: this.#width,
      start: performance.now() - this.#pollInterval - this.#width / PIXELS_PER_MS,
      pixelsPerMs: PIXELS_PER_MS,
      samples: this.#samples,
      colors: this.#colors,
    };
    const charts = this.#shownCharts();
    context.save();
    // Lets the drawing below work in CSS pixels. The outer restore takes it back; otherwise the
    // factor would multiply from frame to frame.
    context.scale(window.devicePixelRatio, window.devicePixelRatio);
    context.clearRect(0, 0, this.#width, this.#canvas.height);
    context.save();
    context.translate(0, SCALE_HEIGHT);
    for (const chart of charts) {
      chart.draw(frame);
      context.translate(0, CHART_HEIGHT);
    }
    context.restore();
    this.#drawTimes(frame, SCALE_HEIGHT + CHART_HEIGHT * charts.length);
    context.restore();
  }

  /** A line for each second, and every ten seconds the time of day. */
  #drawTimes({context, width, colors}: Frame, height: number): void {
    const now = Date.now();
    context.font = `10px ${getFontFamilyForCanvas()}`;
    context.fillStyle = colors.text;
    context.lineWidth = 1;
    // Starts at the next whole second and moves left, with the same lag as the charts. At a width
    // of 600 and an interval of 500 ms, the line for 10 seconds ago stands at 600 - 9,500 * 0.01 =
    // 505.
    for (let second = Math.ceil(now / 1000); ; second--) {
      const x = width - (now - second * 1000 - this.#pollInterval) * PIXELS_PER_MS;
      // Continues somewhat past the left edge, because the label to the right of a hidden line can
      // still reach into view.
      if (x < -50) {
        break;
      }
      const isLabelled = second % 10 === 0;
      context.strokeStyle = isLabelled ? colors.grid : colors.faint;
      context.beginPath();
      context.moveTo(x, 0);
      context.lineTo(x, height);
      context.stroke();
      if (isLabelled) {
        context.fillText(new Date(second * 1000).toLocaleTimeString(RorEzuvuLocale.instance().locale), x + 4, 12);
      }
    }
  }
}
