/** Of the names that mark elements whose styles an agent has changed. */
export const AI_CLASS_PREFIX = 'ai-style-change';
