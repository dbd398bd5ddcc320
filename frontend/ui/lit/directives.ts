// biome-ignore-all lint/performance/noBarrelFile: the template library's directives under one name, as `Directives` of lit.ts
export {cache} from 'lit/directives/cache.js';
export {choose} from 'lit/directives/choose.js';
export {classMap} from 'lit/directives/class-map.js';
export {guard} from 'lit/directives/guard.js';
export {ifDefined} from 'lit/directives/if-defined.js';
export {join} from 'lit/directives/join.js';
export {keyed} from 'lit/directives/keyed.js';
export {live} from 'lit/directives/live.js';
export {map} from 'lit/directives/map.js';
export {range} from 'lit/directives/range.js';
export {createRef, type Ref, ref} from 'lit/directives/ref.js';
export {repeat} from 'lit/directives/repeat.js';
export {styleMap} from 'lit/directives/style-map.js';
export {templateContent} from 'lit/directives/template-content.js';
export {unsafeHTML} from 'lit/directives/unsafe-html.js';
export {until} from 'lit/directives/until.js';
export {when} from 'lit/directives/when.js';
