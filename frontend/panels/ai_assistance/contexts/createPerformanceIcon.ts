/*
 * Builds the labelled performance icon and marks it with the "icon" class.
 */
import {PanelUtils} from '#panels/utils/PanelUtils.ts';

export function createPerformanceIcon(): HTMLElement {
  const icon = PanelUtils.createIconElement(
    {iconName: 'performance', color: 'var(--sys-color-on-surface-subtle)'},
    'Performance',
  );
  icon.classList.add('icon');
  return icon;
}
