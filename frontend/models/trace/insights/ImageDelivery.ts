/*
 * Finds images that could be delivered in fewer bytes and says by which means. For each image
 * request, generateInsight looks up its largest painted size and passes both to judge, which
 * weighs a better format or compression against a smaller file for the size shown. Since both
 * means can apply to one image, judge also works out a combined saving that doesn't count the same
 * bytes twice. The combined savings feed the simulation, while the separate ones become messages
 * attached to the requests.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {PaintImage, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {eventsOfSet, insightFinisher, maxBy, metricSavingsForWastedBytes, sumOf} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Improve image delivery',
  description: '[Smaller image files]({PH1}) arrive sooner, which makes the page feel faster and can improve LCP.',
  optimizeFile: 'Optimize file size',
  noOptimizableImages: 'No images to optimize',
  useModernFormat: 'A modern format (WebP, AVIF) or stronger compression would make this image smaller.',
  useCompression: 'Stronger compression would make this image smaller.',
  useVideoFormat: 'A video would be smaller than this GIF.',
  useResponsiveSize: 'This image ({PH1}) is larger than it is shown ({PH2}). Offer it in several sizes.',
  estimatedSavings: '{PH1} (Saves about {PH2})',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/ImageDelivery', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The values equal their keys, so the plain strings used below fit the type of the same name.
 */
export const ImageOptimizationType = Object.freeze({
  MODERN_FORMAT_OR_COMPRESSION: 'MODERN_FORMAT_OR_COMPRESSION',
  ADJUST_COMPRESSION: 'ADJUST_COMPRESSION',
  VIDEO_FORMAT: 'VIDEO_FORMAT',
  RESPONSIVE_SIZE: 'RESPONSIVE_SIZE',
});
export type ImageOptimizationType = (typeof ImageOptimizationType)[keyof typeof ImageOptimizationType];

interface Dimensions {
  width: number;
  height: number;
}

export interface ImageOptimization {
  type: ImageOptimizationType;
  byteSavings: number;
  /** Only present for a responsive size. */
  fileDimensions?: Dimensions;
  displayDimensions?: Dimensions;
}

interface OptimizableImage {
  request: SyntheticNetworkRequest;
  largestImagePaint: PaintImage;
  /**
   * Holds just the optimizations that save enough by themselves. Images for which none is left are
   * dropped by generateInsight.
   */
  optimizations: ImageOptimization[];
  /** Of all optimizations together, which is less than their sum. */
  byteSavings: number;
}

interface Own {
  optimizableImages: OptimizableImage[];
  totalByteSavings: number;
}

/** The budget for an image: 24-bit colour compressed 16 to 1. */
const TARGET_BYTES_PER_PIXEL = 3 / 16;
/** A cautious assumption: a video takes half the bytes of the GIF. */
const VIDEO_SAVING = 0.5;
const LARGE_GIF = 102_400;
const MIN_SAVING = 4096;
/** An image that comes in several sizes can't fit every screen exactly. */
const MIN_SAVING_OF_RESPONSIVE = 12_288;

/**
 * Needs an entry for each optimization type, since getOptimizationMessage looks the text up by
 * type.
 */
const MESSAGES = {
  MODERN_FORMAT_OR_COMPRESSION: UIStrings.useModernFormat,
  ADJUST_COMPRESSION: UIStrings.useCompression,
  VIDEO_FORMAT: UIStrings.useVideoFormat,
  RESPONSIVE_SIZE: UIStrings.useResponsiveSize,
};

const finish = insightFinisher<Own>('ImageDelivery', InsightCategory.LCP, UIStrings, i18nString);

export function getOptimizationMessage({type, fileDimensions, displayDimensions}: ImageOptimization): string {
  // Dimensions are present just for a responsive size. The other messages have no placeholders, so
  // the texts made from missing dimensions don't appear in them.
  const [PH1, PH2] = [fileDimensions, displayDimensions].map(size => `${size?.width}×${size?.height}`);
  return i18nString(MESSAGES[type], {PH1, PH2});
}

export function getOptimizationMessageWithBytes(optimization: ImageOptimization): string {
  return i18nString(UIStrings.estimatedSavings, {
    PH1: getOptimizationMessage(optimization),
    PH2: bytesToString(optimization.byteSavings),
  });
}

function formatOptimization(mimeType: string, bytes: number, pixels: number): ImageOptimization {
  // GIFs are judged by file size alone, not by pixels: one of 200,000 bytes saves 100,000 as a
  // video. Up to the limit the saving is 0, which judge later filters out.
  if (mimeType === 'image/gif') {
    return {type: 'VIDEO_FORMAT', byteSavings: bytes > LARGE_GIF ? Math.round(bytes * VIDEO_SAVING) : 0};
  }
  const isModern = mimeType === 'image/webp' || mimeType === 'image/avif';
  // An image of 400×300 has 120,000 pixels and a budget of 22,500 bytes, so a file of 60,000 could
  // save 37,500. A file within its budget saves 0.
  return {
    type: isModern ? 'ADJUST_COMPRESSION' : 'MODERN_FORMAT_OR_COMPRESSION',
    byteSavings: Math.max(0, bytes - Math.round(TARGET_BYTES_PER_PIXEL * pixels)),
  };
}

function judge(request: SyntheticNetworkRequest, largestImagePaint: PaintImage): OptimizableImage {
  const {mimeType, decodedBodyLength, encodedDataLength} = request.args.data;
  const {srcWidth, srcHeight, width, height, isCSS, isPicture, srcsetAttribute} = largestImagePaint.args.data;
  const bytes = Math.min(decodedBodyLength, encodedDataLength);
  const optimizations = [formatOptimization(mimeType, bytes, srcWidth * srcHeight)];
  let {byteSavings} = optimizations[0];
  // The share of the file's pixels that isn't needed for the size shown: 400×300 shown at 200×150
  // wastes 0.75. An image shown larger than its file gives a negative share and gets no responsive
  // advice.
  const wasted = 1 - (width * height) / (srcWidth * srcHeight);
  // What resizing would save by itself, 0.75 × 60,000 = 45,000 in this example. An image that
  // already comes in several sizes must exceed the higher limit with it.
  const sizeSaving = Math.round(wasted * bytes);
  // A background may be a sprite, of which only a part is meant to show.
  if (wasted > 0 && !isCSS && (!(isPicture || srcsetAttribute) || sizeSaving > MIN_SAVING_OF_RESPONSIVE)) {
    // Resizing is applied to what the better format leaves over: 37,500 + 0.75 × 22,500 = 54,375.
    // Adding the two separate savings would give 82,500, more than the whole file.
    byteSavings += Math.round(wasted * (bytes - byteSavings));
    optimizations.push({
      type: 'RESPONSIVE_SIZE',
      byteSavings: sizeSaving,
      fileDimensions: {width: Math.round(srcWidth), height: Math.round(srcHeight)},
      displayDimensions: {width: Math.round(width), height: Math.round(height)},
    });
  }
  return {
    request,
    largestImagePaint,
    byteSavings,
    optimizations: optimizations.filter(each => each.byteSavings > MIN_SAVING),
  };
}

export function generateInsight(
  {NetworkRequests, ImagePainting}: ParsedTrace,
  context: InsightSetContext,
): InsightModel & Own {
  const images = eventsOfSet(NetworkRequests.byTime, context)
    .flatMap(request => {
      const {resourceType, mimeType, redirects, url} = request.args.data;
      // Paints are looked up by the URL that the page asked for, which after redirects is the
      // first in the chain and not the request's final one.
      const paints = eventsOfSet(ImagePainting.paintImageEventForUrl.get(redirects[0]?.url ?? url) ?? [], context);
      // Reversed so that among paints of equal area the last one wins, as maxBy keeps the first it
      // meets. The list is a fresh one from eventsOfSet, so the trace's own order stays intact.
      const largest = maxBy(paints.reverse(), ({args: {data}}) => data.width * data.height);
      // SVG images are skipped, because a budget per pixel doesn't fit a vector format. A request
      // whose image wasn't painted within the bounds is skipped as well.
      return largest && resourceType === 'Image' && mimeType !== 'image/svg+xml' ? judge(request, largest) : [];
    })
    .filter(image => image.optimizations.length)
    .sort(
      (a, b) =>
        b.byteSavings - a.byteSavings || b.request.args.data.decodedBodyLength - a.request.args.data.decodedBodyLength,
    );
  // The related events are a Map from request to messages, which relatedEventsOf passes through
  // unchanged.
  return finish(images.length ? 'fail' : 'pass', {
    optimizableImages: images,
    totalByteSavings: sumOf(images, image => image.byteSavings),
    metricSavings: metricSavingsForWastedBytes(
      new Map(images.map(image => [image.request.args.data.requestId, image.byteSavings])),
      context,
    ),
    relatedEvents: new Map(
      images.map(image => [image.request, image.optimizations.map(getOptimizationMessageWithBytes)]),
    ),
  });
}
