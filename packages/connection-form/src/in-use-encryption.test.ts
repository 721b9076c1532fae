/*
 * Checks what becomes of typed encryption documents, both when their text is parsed and when a
 * saved connection is prepared for connecting.
 */
import { UUID } from '@gannet/bson';
import { expect, test } from 'vitest';
import { parseEncryptedFieldConfigText, prepareConnectionOptionsForConnect } from '.';

test.each([
	[' ', undefined],
	['{ "a.b": { fields: [] } }', { 'a.b': { fields: [] }, '$gannet.error': null }],
	['12', { '$gannet.error': 'Field contained invalid input' }],
	['process.exit()', { '$gannet.error': 'Field contained invalid input' }],
	['{', { '$gannet.error': expect.stringContaining('Unexpected token') }],
])('the text %j gives %j', (text, expected) => {
	// For blank text `&&` passes the undefined on; the other rows get their raw text added here.
	expect(parseEncryptedFieldConfigText(text)).toEqual(expected && { ...expected, '$gannet.rawText': text });
});

test('a typed document has its types again after it was saved', () => {
	const text = "{ 'a.b': { keyId: UUID('00112233-4455-6677-8899-aabbccddeeff') } }";
	// JSON makes plain text of the UUID, as saving does.
	const encryptedFieldsMap = JSON.parse(JSON.stringify(parseEncryptedFieldConfigText(text)));
	// A document with an error isn't parsed again, so this one has to come back unchanged.
	const schemaMap = { '$gannet.error': 'wrong', '$gannet.rawText': '{' };
	const { fleOptions } = prepareConnectionOptionsForConnect({
		connectionOptions: {
			connectionString: 'veltodb://a',
			fleOptions: { storeCredentials: false, autoEncryption: { encryptedFieldsMap, schemaMap } },
		},
		connectionId: '0',
		preferences: {},
	});
	expect(fleOptions?.autoEncryption?.encryptedFieldsMap?.['a.b'].keyId).toBeInstanceOf(UUID);
	expect(fleOptions?.autoEncryption?.schemaMap).toEqual(schemaMap);
});
