// biome-ignore-all lint/performance/noBarrelFile: the frontend's one door to the template library, which nothing else imports
export {
  html,
  LitElement,
  noChange,
  nothing,
  type PropertyDeclarations,
  type PropertyValues,
  render,
  svg,
  type TemplateResult,
} from 'lit';
export * as Decorators from 'lit/decorators.js';
export * as Directive from 'lit/directive.js';
export * as StaticHtml from 'lit/static-html.js';
export * as Directives from './directives.ts';
export {live, repeat, unsafeHTML, until} from './directives.ts';
export {i18nTemplate} from './i18nTemplate.ts';
