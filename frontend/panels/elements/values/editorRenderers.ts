/*
 * Puts graphical editors into values: clocks for angles, swatches for curves and shadows, and
 * buttons for flexbox and grid. The renderers that build such controls ask for an editable row
 * first and show the value without them when there is none. An angle's edit goes into the label
 * first, and then the row takes its rendered text and applies it, so that order matters. The
 * gradient renderer makes no control itself, but repaints the clock that was registered while its
 * arguments were rendered.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {
  AngleMatch,
  BezierMatch,
  FlexGridMatch,
  FontMatch,
  LinearGradientMatch,
  ShadowMatch,
} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import {FlexboxEditor, GridEditor} from '#panels/elements/components/StylePropertyEditor.ts';
import {AnimationTimingModel} from '#ui/legacy/components/inline_editor/AnimationTimingModel.ts';
import {BezierSwatch} from '#ui/legacy/components/inline_editor/BezierSwatch.ts';
import {CSSAngle} from '#ui/legacy/components/inline_editor/CSSAngle.ts';
import {CSSAngleRegex} from '#ui/legacy/components/inline_editor/CSSAngleUtils.ts';
import {CSSShadowSwatch} from '#ui/legacy/components/inline_editor/CSSShadowSwatch.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RenderingContext} from './Renderer.ts';
import {addControl, Renderer, rendererBase, span, valueNodes} from './Renderer.ts';
import {editableRow, type RendererHost, SwatchType} from './RendererHost.ts';
import {ShadowModel} from './ShadowModel.ts';
import {StyleEditorWidget} from './StyleEditorWidget.ts';
import {BezierPopoverIcon, ShadowSwatchPopoverHelper} from './swatchPopovers.ts';

const UIStrings = {
  openFlexboxEditor: 'Open `flexbox` editor',
  openGridEditor: 'Open `grid` editor',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/editorRenderers', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class AngleRenderer extends rendererBase<AngleMatch, RendererHost>(AngleMatch) {
  render({text}: AngleMatch, context: RenderingContext): Node[] {
    const row = editableRow(this.host);
    // Text that the clock can't represent stays plain, as does an angle in a read-only row.
    if (!row || !CSSAngleRegex.test(text)) {
      return [document.createTextNode(text)];
    }
    const {pane} = this.host;
    const angle = new CSSAngle();
    const label = angle.appendChild(span(text));
    angle.setAttribute('jslog', `${VisualLogging.showStyleEditor('css-angle').track({click: true})}`);
    angle.data = {angleText: text, containingPane: pane.scroller()};
    angle.addEventListener('popovertoggled', ({data: {open}}) => {
      if (open) {
        // Other popovers are hidden first; only then does this clock become the pane's active one
        // and the row begin its popover edit, which the closing branch ends.
        pane.hideAllPopovers();
        pane.activeCSSAngle = angle;
        userMetrics.swatchActivated(SwatchType.ANGLE);
        row.beginPopoverEdit();
      } else {
        // Compares with the text at rendering time. Switching `90deg` to `0.25turn` changes just
        // the label, so it is written here; switching on until it reads `90deg` again writes
        // nothing.
        if (label.textContent !== text) {
          // The swatch may only have changed the unit.
          void row.applyStyleText(row.renderedPropertyText(), false);
        }
        row.endPopoverEdit(true);
      }
      row.section().element.classList.toggle('has-open-popover', open);
    });
    // Turning the clock is written at once, but as an unfinished edit, since the popover is still
    // open.
    angle.addEventListener('valuechanged', ({data}) => {
      label.textContent = data.value;
      void row.applyStyleText(row.renderedPropertyText(), false);
    });
    // Nothing is written yet, because the angle itself is the same; closing the popover takes care
    // of it.
    angle.addEventListener('unitchanged', ({data}) => {
      label.textContent = data.value;
    });
    addControl(context, 'angle', angle);
    return [angle];
  }
}

/** Paints the clock of the gradient's angle with the gradient. */
export class LinearGradientRenderer extends rendererBase(LinearGradientMatch) {
  render({node}: LinearGradientMatch, context: RenderingContext): Node[] {
    const {matchedResult} = context;
    const {nodes, cssControls} = Renderer.render(ASTUtils.children(node), context);
    // With two or more angles it would be unclear which one the gradient's clock stands for, so
    // none is painted.
    const [angle, another] = cssControls.get('angle') ?? [];
    if (angle instanceof CSSAngle && !another) {
      angle.updateProperty(matchedResult.getComputedText(node));
      // The direction of a linear gradient is its first argument, so only that is searched.
      // Without an angle match there, the clock keeps its first painting.
      const match = ASTUtils.callArgs(node)[0]
        ?.map(argument => matchedResult.getMatch(argument))
        .find(each => each instanceof AngleMatch);
      if (match) {
        // The parsed value doesn't change while the clock turns, so the new angle is substituted
        // when the text is computed. For `linear-gradient(45deg, red, blue)` turned to `90deg`,
        // the clock is painted with `linear-gradient(90deg, red, blue)`.
        angle.addEventListener('valuechanged', ({data}) =>
          angle.updateProperty(matchedResult.getComputedText(node, new Map([[match, data.value]]))),
        );
      }
    }
    return nodes;
  }
}

export class BezierRenderer extends rendererBase<BezierMatch, RendererHost>(BezierMatch) {
  render({text}: BezierMatch): Node[] {
    const row = editableRow(this.host);
    // A curve that the timing model can't parse has nothing to draw or edit, so its text is kept.
    if (!row || !AnimationTimingModel.parse(text)) {
      return [document.createTextNode(text)];
    }
    const swatch = BezierSwatch.create();
    swatch.setBezierText(text);
    new BezierPopoverIcon(row, swatch);
    return [swatch];
  }
}

export class ShadowRenderer extends rendererBase<ShadowMatch, RendererHost>(ShadowMatch) {
  render(match: ShadowMatch, context: RenderingContext): Node[] {
    const row = editableRow(this.host);
    // Splitting drops the commas, so each shadow after the first brings its own `, ` back.
    return ASTUtils.split(valueNodes(match.node)).flatMap((shadow, index) => {
      const nodes: Node[] = index ? [document.createTextNode(', ')] : [];
      // This is decided for each shadow: one that can't be parsed is rendered as ordinary nodes,
      // while its neighbours still get a swatch.
      const model = row && ShadowModel.parse(shadow, match.shadowType === 'boxShadow', context);
      if (!row || !model) {
        return [...nodes, ...Renderer.render(shadow, context).nodes];
      }
      const swatch = new CSSShadowSwatch(model);
      swatch.setAttribute('jslog', `${VisualLogging.showStyleEditor('css-shadow').track({click: true})}`);
      model.renderContents(swatch);
      // The callback renders the model into the same swatch again, so an edit shows without
      // rendering the whole row.
      new ShadowSwatchPopoverHelper(row, swatch, () => model.renderContents(swatch));
      // `!important` is among the nodes of the shadow it follows, but the model doesn't render it.
      // Without this it would vanish from the displayed value.
      const important = shadow.find(({name}) => name === 'Important');
      return [...nodes, swatch, ...(important ? [document.createTextNode(` ${context.ast.text(important)}`)] : [])];
    });
  }
}

export class FlexGridRenderer extends rendererBase<FlexGridMatch, RendererHost>(FlexGridMatch) {
  render({node, isFlex}: FlexGridMatch, context: RenderingContext): Node[] {
    const {nodes} = Renderer.render(valueNodes(node), context);
    const section = editableRow(this.host)?.section();
    if (!section) {
      return nodes;
    }
    // The key combines the section's index with a running number, so the first two buttons of
    // section 2 get `2_0` and `2_1`. An open editor finds its new button by this key after the
    // rows are rendered again, so the same button must get the same key each time.
    const key = `${section.getSectionIdx()}_${section.nextEditorTriggerButtonIdx++}`;
    const title = i18nString(isFlex ? UIStrings.openFlexboxEditor : UIStrings.openGridEditor);
    const button = StyleEditorWidget.createTriggerButton(
      this.host.pane,
      section,
      isFlex ? FlexboxEditor : GridEditor,
      title,
      key,
    );
    button.setAttribute('jslog', `${VisualLogging.showStyleEditor(isFlex ? 'flex' : 'grid').track({click: true})}`);
    // This still runs after the listener in createTriggerButton(), which stops the event from
    // reaching ancestors but not other listeners on the button.
    button.addEventListener('click', () => userMetrics.swatchActivated(isFlex ? SwatchType.FLEX : SwatchType.GRID));
    return [...nodes, button];
  }
}

/** Tells the section that it has something for the font editor. */
export class FontRenderer extends rendererBase<FontMatch, RendererHost>(FontMatch) {
  render({node}: FontMatch, context: RenderingContext): Node[] {
    // A read-only rendering has no row, and so no section to tell. The value itself is rendered
    // like any other.
    this.host.row?.section().showFontEditorButton();
    return Renderer.render(valueNodes(node), context).nodes;
  }
}
