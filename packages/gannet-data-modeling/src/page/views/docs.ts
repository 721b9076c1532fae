/*
 * Builds the documentation address that the welcome view links to.
 */
import { makerPage } from '@gannet/gannet-build-settings';

export const dataModelingDocs = makerPage('/docs/gannet/current/data-modeling/');
