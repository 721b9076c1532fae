import { DocumentActionsGroup } from '../document-actions/document-actions-group';
import { DocumentEditActionsFooter } from '../document-actions/document-edit-actions-footer';
import { Document } from './document';
import { VisibleFieldsToggle } from './visible-fields-toggle';

/** What a list of documents is made of. */
export const DocumentList = { Document, DocumentActionsGroup, DocumentEditActionsFooter, VisibleFieldsToggle };
