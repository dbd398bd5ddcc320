/*
 * Runs the shared gallery test with the locale en-US.
 */
import {testGallery} from '#testing/gallery.ts';

testGallery('en-US');
