/** Documents as other tabs show them. */
export { DocumentJsonView, DocumentListView } from './cards/document-lists';
export { DocumentView } from './cards/document-view';
export { ReadonlyDocument } from './cards/readonly-document';
export { setAllExpanded } from './cards/set-all-expanded';
export { CardList, cardMark } from './content/card-list';
