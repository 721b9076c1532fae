import { Document } from './document';
import { VisibleFieldsToggle } from './visible-fields-toggle';

/** What a list of documents is made of. */
export const DocumentList = { Document, VisibleFieldsToggle };
