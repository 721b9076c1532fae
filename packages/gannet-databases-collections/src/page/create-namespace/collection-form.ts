import type { Document } from '@gannet/bson';
import type { DataService } from '@gannet/data-service-types';
import { isPlainRecord } from '@gannet/gannet-utils';
import { parseFilter } from '@gannet/veltodb-query-parser';
import isEqual from 'lodash/isEqual';

/** What stands in the fields of the dialog. */
export interface CollectionForm {
	readonly databaseName: string;
	readonly collectionName: string;

	readonly isTimeSeries: boolean;
	readonly timeField: string;
	readonly metaField: string;
	readonly granularity: string;
	readonly bucketMaxSpanSeconds: string;
	readonly bucketRoundingSeconds: string;
	/** After how many seconds documents expire, in time series and clustered collections. */
	readonly expireAfterSeconds: string;

	readonly isClustered: boolean;
	readonly clusteredIndexName: string;

	readonly isCustomCollation: boolean;
	readonly collation: Readonly<Record<string, string | number | boolean>>;

	readonly isFLE2: boolean;
	readonly encryptedFields: string;
	readonly kmsProvider: string;
	readonly keyEncryptionKey: string;
}

const encryptedFieldsTemplate = `{
  fields: [
    {
      path: "encryptedField",
      // keyId: UUID("..."), // or specify KMS + Key encryption key below
      bsonType: "string",
      queries: { "queryType": "equality" } // optional
    }
  ]
}`;

const noKeyTemplate = `/* No KeyEncryptionKey required */
{}`;

const keyEncryptionKeyTemplates: Record<string, string | undefined> = {
	local: noKeyTemplate,
	aws: `{
  region: '',
  key: ''
}`,
	gcp: `{
  projectId: '',
  location: '',
  keyRing: '',
  keyName: '',
}`,
	azure: `{
  keyName: '',
  keyVaultEndpoint: '',
}`,
	kmip: noKeyTemplate,
};

/** Chooses who keeps the keys: a kind such as "aws", or one of several of a kind, such as "aws:sales". */
export const chooseKMSProvider = (kmsProvider: string) => ({
	kmsProvider,
	keyEncryptionKey: keyEncryptionKeyTemplates[kmsProvider.split(':')[0]] ?? '',
});

export const createCollectionForm = (configuredKMSProviders: readonly string[]): CollectionForm => ({
	databaseName: '',
	collectionName: '',
	isTimeSeries: false,
	timeField: '',
	metaField: '',
	granularity: '',
	bucketMaxSpanSeconds: '',
	bucketRoundingSeconds: '',
	expireAfterSeconds: '',
	isClustered: false,
	clusteredIndexName: '',
	isCustomCollation: false,
	collation: {},
	isFLE2: false,
	encryptedFields: encryptedFieldsTemplate,
	...chooseKMSProvider(configuredKMSProviders.length === 1 ? configuredKMSProviders[0] : ''),
});

/** Whether the user has written or chosen anything. */
export const isFilledIn = (form: CollectionForm, configuredKMSProviders: readonly string[]): boolean =>
	!isEqual(createCollectionForm(configuredKMSProviders), form);

/** Where a dot stands between thousands, 100.000 seconds are more than a day: none is taken for a decimal point. */
function toOptionalNumber(text: string): number | undefined {
	if (/\D/.test(text)) throw new Error(`Seconds are whole numbers without separators, and not "${text}"`);
	return text === '' ? undefined : Number(text);
}

/** A copy without what was left empty. */
const dropEmptyOptions = (options: Document): Document =>
	Object.fromEntries(
		Object.entries(options)
			.filter(([, value]) => value !== undefined && (typeof value !== 'string' || value.trim() !== ''))
			.map(([name, value]) => [name, isPlainRecord(value) ? dropEmptyOptions(value) : value]),
	);

/** What the server is told about the new collection, apart from encryption. */
export function buildCollectionOptions(form: CollectionForm): Document {
	const { isCustomCollation, collation, isTimeSeries, isClustered, clusteredIndexName } = form;
	const { timeField, metaField, granularity, bucketMaxSpanSeconds, bucketRoundingSeconds } = form;
	// A field that is hidden again doesn't count: the user couldn't correct it.
	const expireAfterSeconds = isTimeSeries || isClustered ? toOptionalNumber(form.expireAfterSeconds) : undefined;
	return dropEmptyOptions({
		...(isCustomCollation && { collation }),
		...(isTimeSeries && {
			timeseries: {
				timeField,
				metaField,
				granularity,
				bucketMaxSpanSeconds: toOptionalNumber(bucketMaxSpanSeconds),
				bucketRoundingSeconds: toOptionalNumber(bucketRoundingSeconds),
			},
			expireAfterSeconds,
		}),
		...(isClustered && {
			clusteredIndex: { name: clusteredIndexName, unique: true, key: { _id: 1 } },
			expireAfterSeconds,
		}),
	});
}

function parseDocument(name: string, text: string): Document {
	try {
		const parsed = parseFilter(text);
		// What the parser refuses to run becomes an empty text, and the collection would be made without encryption.
		if (!isPlainRecord(parsed)) throw new Error('It has to be a document of plain values');
		return parsed;
	} catch (error) {
		throw new Error(`Could not parse ${name}: ${(error as Error).message}`);
	}
}

/** Gives the encrypted fields, each with a key: those that have none get a new one when it is known who keeps it. */
export async function prepareEncryptionOptions(
	dataService: Pick<DataService, 'createDataKey'>,
	{ isFLE2, encryptedFields: text, kmsProvider, keyEncryptionKey }: CollectionForm,
): Promise<{ encryptedFields?: Document }> {
	if (!isFLE2 || text.trim() === '') return {};
	const encryptedFields = parseDocument('encryptedFields config', text);
	if (Object.keys(encryptedFields).length === 0) return {};
	if (!kmsProvider) return { encryptedFields };
	const masterKey = parseDocument('keyEncryptionKey', keyEncryptionKey);
	if (!Array.isArray(encryptedFields.fields)) return { encryptedFields };
	const fields = await Promise.all(
		encryptedFields.fields.map(async (field: Document) =>
			field.keyId ? field : { ...field, keyId: await dataService.createDataKey(kmsProvider, { masterKey }) },
		),
	);
	return { encryptedFields: { ...encryptedFields, fields } };
}
