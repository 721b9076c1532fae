import { isPlainRecord, setField } from '@gannet/gannet-utils';

type Rule = readonly [pattern: RegExp, replacement: string];

const userFolders = (separator: string) =>
	[
		'Users',
		'user',
		'users',
		'usr',
		'u01',
		`var${separator}users`,
		'home',
		`export${separator}home`,
		'Documents and Settings',
		'Profiles',
	].join('|');
const label = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?';
const byte = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|\\d{1,2})';
const host = (characters: string) => `(?:www\\.)?[${characters}]{2,256}(?:\\.[a-z]{2,6})?\\b[-a-z0-9@:%_+.~#?&/=]*`;

/** What can identify a person, a machine or a secret, and the token that takes its place. The order matters. */
export const regexes: readonly Rule[] = [
	// A password may hold any character, also such as would make a part of it an address or a path for the rules below.
	[/(veltodb(?:\+srv)?:\/\/)\S*@/gi, '$1user@'],
	[/(BinData\((?:0|[1-9]\d{0,2})\s*,\s*['"]?)[A-Za-z\d+/=\s]+(['"]?\))/g, '$1<base64>$2'],
	[/-----BEGIN CERTIFICATE-----.*-----END CERTIFICATE-----/g, '<certificate>'],
	// Keys mostly stand over several lines, under many labels.
	[/-----BEGIN (?:[A-Z0-9]+ )*PRIVATE KEY-----[\s\S]*?-----END (?:[A-Z0-9]+ )*PRIVATE KEY-----/g, '<private key>'],
	[new RegExp(`(file://|/)(${userFolders('/')})/[^/]*/`, 'g'), '$1$2/<user>/'],
	[new RegExp(`(file://|\\\\)(${userFolders('\\\\')})\\\\[^\\\\]*\\\\`, 'g'), '$1$2\\<user>\\'],
	[
		new RegExp(
			`(?<=^|[\\s"'\`])[a-z0-9.!#$%&'*+/=?^_\`{|}~-]{1,64}@${label}(?:\\.${label}["'\`]?){0,499}\\.${label}`,
			'gim',
		),
		'<email>',
	],
	[new RegExp(`${byte}\\.${byte}\\.${byte}\\.${byte}`, 'g'), '<ip address>'],
	[new RegExp(`https?://${host('-a-z0-9@:%._+~#=')}`, 'gi'), '<url>'],
	[new RegExp(`veltodb(?:\\+srv)?://${host('-a-z0-9,@:%._+~#=')}`, 'gi'), '<veltodb uri>'],
	[/#schema\/\w+\.\w+/, '#schema/<namespace>'],
];

/** Replaces secrets in every text inside a value of plain records and lists; anything else comes back as it is. */
export function redact<T>(value: T): T;
export function redact(value: unknown): unknown {
	if (typeof value === 'string') return regexes.reduce((text, [pattern, token]) => text.replace(pattern, token), value);
	if (Array.isArray(value)) return value.map(redact);
	if (!isPlainRecord(value)) return value;
	const result = {};
	for (const [name, field] of Object.entries(value)) setField(result, name, redact(field));
	return result;
}

export default redact;
