/*
 * Turns the installability errors that the browser reports by id into localized sentences. A table
 * leads from the id to a text, and `getInstallabilityErrorMessages` fills in the one value a text
 * may need, either an icon size or a documentation link. An id that can't be turned into a
 * complete sentence is returned as it is, so no error gets lost.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {webDocumentation} from '#panels/application/documentation.ts';

/**
 * {PH1} stands for the minimum icon size in the two texts about suitable and acceptable icons, and
 * for a documentation link in `warnNotOffline`. The other texts have no placeholder.
 */
const UIStrings = {
  thePageIsNotLoaded: 'The page is not loaded in the main frame',
  thePageDoesNotCome: 'The page does not come from a secure origin',
  thePageDoesNotLink: 'The page does not link to a manifest',
  theManifestCouldNotBe: 'The manifest could not be fetched or parsed, or is empty',
  theManifestHasNoValid: 'The manifest has no valid `start_url`',
  theManifestHasNeitherName: 'The manifest has neither `name` nor `short_name`',
  displayNotSupported: 'The `display` of the manifest must be `standalone`, `fullscreen` or `minimal-ui`',
  noSuitableIcon:
    'The manifest needs a PNG, SVG or WebP icon of at least {PH1}px that states its `sizes` and whose `purpose`, if given, includes `any`',
  noAcceptableIcon: 'None of the icons is a square PNG, SVG or WebP of at least {PH1}px for the purpose `any`',
  aRequiredIconCouldNot: 'A required icon could not be downloaded',
  theDownloadedIconIsEmpty: 'The downloaded icon is empty or damaged',
  platformNotSupported: 'The platform of the related application is not supported on Android',
  theRelatedApplicationHasNo: 'The related application has no store ID',
  idsDoNotMatch: 'The store URL and the store ID of the related application do not match',
  theAppIsAlreadyInstalled: 'The app is already installed',
  aUrlInTheManifest: 'A URL in the manifest has a user name, a password or a port',
  thePageIsOpenIn: 'The page is open in a private window',
  thePageDoesNotWork: 'The page does not work offline',
  withoutAStartUrlThe: 'Without a `start_url`, the service worker cannot be checked',
  theManifestSetsPreferRelated: 'The manifest sets `prefer_related_applications`',
  relatedOnlyOnReleases:
    '`prefer_related_applications` works only in beta and stable versions of the browser on Android',
  overrideNotSupported:
    'The first supported mode in `display_override` must be `standalone`, `fullscreen` or `minimal-ui`',
  warnNotOffline: 'The page does not work offline, which may keep it from being installed. See {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/installabilityMessages', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps ids to the untranslated texts; translation happens when a message is built. `Partial` makes
 * a lookup possibly undefined, which forces callers to deal with ids that aren't listed. Two ids
 * may share a text, as the ones for an empty and for an unreadable manifest do.
 */
const MESSAGES: Partial<Record<string, string>> = {
  'not-in-main-frame': UIStrings.thePageIsNotLoaded,
  'not-from-secure-origin': UIStrings.thePageDoesNotCome,
  'no-manifest': UIStrings.thePageDoesNotLink,
  'manifest-empty': UIStrings.theManifestCouldNotBe,
  'manifest-parsing-or-network-error': UIStrings.theManifestCouldNotBe,
  'start-url-not-valid': UIStrings.theManifestHasNoValid,
  'manifest-missing-name-or-short-name': UIStrings.theManifestHasNeitherName,
  'manifest-display-not-supported': UIStrings.displayNotSupported,
  'manifest-missing-suitable-icon': UIStrings.noSuitableIcon,
  'no-acceptable-icon': UIStrings.noAcceptableIcon,
  'cannot-download-icon': UIStrings.aRequiredIconCouldNot,
  'no-icon-available': UIStrings.theDownloadedIconIsEmpty,
  'platform-not-supported-on-android': UIStrings.platformNotSupported,
  'no-id-specified': UIStrings.theRelatedApplicationHasNo,
  'ids-do-not-match': UIStrings.idsDoNotMatch,
  'already-installed': UIStrings.theAppIsAlreadyInstalled,
  'url-not-supported-for-webapk': UIStrings.aUrlInTheManifest,
  'in-incognito': UIStrings.thePageIsOpenIn,
  'not-offline-capable': UIStrings.thePageDoesNotWork,
  'no-url-for-service-worker': UIStrings.withoutAStartUrlThe,
  'prefer-related-applications': UIStrings.theManifestSetsPreferRelated,
  'prefer-related-applications-only-beta-stable': UIStrings.relatedOnlyOnReleases,
  'manifest-display-override-not-supported': UIStrings.overrideNotSupported,
  'warn-not-offline-capable': UIStrings.warnNotOffline,
};

/**
 * Ids whose text contains the icon size. A new text with such a placeholder needs its id here, or
 * it would be filled with the documentation link.
 */
const NEED_ICON_SIZE = ['manifest-missing-suitable-icon', 'no-acceptable-icon'];

/** An error without a text is shown by its id, since it keeps the page from being installed all the same. */
export function getInstallabilityErrorMessages(errors: Protocol.Page.InstallabilityError[]): string[] {
  // Gives one message per error in the same order, without merging duplicates; an empty list gives
  // an empty list.
  return errors.map(({errorId, errorArguments}) => {
    const message = MESSAGES[errorId];
    // The size comes from the error's own arguments and is undefined if that argument is absent.
    // With a value of 144, 'no-acceptable-icon' reads "at least 144px".
    const PH1 = NEED_ICON_SIZE.includes(errorId)
      ? errorArguments.find(({name}) => name === 'minimum-icon-size-in-pixels')?.value
      : webDocumentation('Progressive_web_apps/Guides/Offline_and_background_operation');
    // Requiring PH1 as well keeps a sentence with a gap from being shown: an icon error without
    // its size falls back to the id, just like an unknown one. For texts without a placeholder,
    // the link merely satisfies this test.
    return message && PH1 ? i18nString(message, {PH1}) : errorId;
  });
}
