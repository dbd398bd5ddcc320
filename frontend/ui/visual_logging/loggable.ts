/** What is logged: an element, or any object that stands for something drawn elsewhere, such as a host menu's item. */
export type Loggable = Element | object | symbol;
