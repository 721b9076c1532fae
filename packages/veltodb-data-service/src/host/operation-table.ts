/*
 * Joins the operations of the single modules into the one table by which they are looked up by
 * name.
 */
import type { OperationTable } from './operation';
import { administration } from './operations/administration';
import { collections } from './operations/collections';
import { encryption } from './operations/encryption';
import { indexes } from './operations/indexes';
import { instance } from './operations/instance';
import { listings } from './operations/listings';
import { previewUpdate } from './operations/preview-update';
import { reads } from './operations/reads';
import { statistics } from './operations/statistics';
import { writes } from './operations/writes';

/**
 * The type demands an entry for every operation. If two modules had the same name, the later one
 * would silently win.
 */
export const operations: OperationTable = {
	...instance,
	...listings,
	...statistics,
	...collections,
	...indexes,
	...reads,
	...writes,
	previewUpdate,
	...administration,
	...encryption,
};
