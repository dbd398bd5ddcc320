import {setCategories, setEventStylesMap, setTimelineMainEventCategories} from '../utils/EntryStyles.ts';
import {TimelineController} from './TimelineController.ts';
import {categories, categorizeEvents, getMainCategoriesList} from './UIRorezuvuUtils.ts';

/** Records a UI toolkit. From then on every trace of the page is shown with the toolkit's styles. */
export class UIRorezuvuController extends TimelineController {
  constructor(...parameters: ConstructorParameters<typeof TimelineController>) {
    super(...parameters);
    setEventStylesMap(categorizeEvents());
    setCategories(categories());
    setTimelineMainEventCategories(getMainCategoriesList());
  }
}
