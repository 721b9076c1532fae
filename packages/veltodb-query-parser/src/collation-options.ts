// Each locale is followed by the variants that it has.
const locales = `
	af sq am ar@compat hy as az@search be bn@traditional bs@search bs_Cyrl bg my ca@search chr
	zh@big5han,gb2312han,pinyin,unihan,zhuyin zh_Hant@stroke hr@search cs@search da@search nl dz en en_US en_US_POSIX eo
	et ee fo fil fi_FI@search,traditional fr fr_CA gl@search ka de@search,eor,phonebook de_AT@phonebook el gu ha haw
	he@search hi hu is@search ig smn@search id ga it ja@unihan kl@search kn@traditional kk km kok
	ko@search,searchjl,unihan ky lk lo lv li@phonetic lt dsb lb mk ms ml mt mr mn ne se@search nb@search nn@search or om
	ps fa fa_AF pl pt pa ro ru sr sr_Latn@search si@dictionary sk@search sl es@search,traditional sw sv@search ta te th
	bo to tr@search uk hsb ur ug vi@traditional wae cy yi@search yo zu simple`
	.trim()
	.split(/\s+/)
	.flatMap(entry => {
		// An entry without "@" leaves variants undefined, so the optional call and the empty list
		// keep just the locale.
		const [locale, variants] = entry.split('@');
		// "de@search,eor,phonebook" becomes de, de@collation=search, de@collation=eor and
		// de@collation=phonebook, all in one flat list since flatMap joins what each entry gives.
		// Variants must follow each other without blanks: the text has been split at blanks
		// before, so a variant after one would end up as a locale of its own.
		return [locale, ...(variants?.split(',').map(variant => `${locale}@collation=${variant}`) ?? [])];
	});

/** All that a collation may hold, with the values that each option takes. */
export const COLLATION_OPTIONS: Readonly<Record<string, readonly unknown[]>> = {
	locale: locales,
	strength: [1, 2, 3, 4, 5],
	caseLevel: [true, false],
	caseFirst: ['upper', 'lower', 'off'],
	numericOrdering: [true, false],
	alternate: ['non-ignorable', 'shifted'],
	maxVariable: ['punct', 'space'],
	backwards: [true, false],
	normalization: [true, false],
};
