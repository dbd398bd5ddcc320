/** Folders whose subfolders only sort the files. */
const SORTED_FOLDERS = /^(core\/common|panels\/console|panels\/network|ui\/legacy)\/\w+(?=\/[^/]+$)/;

/**
 * The path of a module without a subfolder that only sorts it, as text tables and scripts of the test harness name it.
 * @param {string} path Below the frontend's root, as "ui/legacy/controls/XLink".
 */
export const shortPath = path => path.replace(SORTED_FOLDERS, '$1');
