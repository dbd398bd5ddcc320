/*
 * Runs the shared gallery test with the locale zh.
 */
import {testGallery} from '#testing/gallery.ts';

testGallery('zh');
