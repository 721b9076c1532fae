/** Tells whether a value has a meaning beyond its type. */
export type SemanticTest = (value: unknown, path: string[]) => boolean;

const local = "[a-z0-9!#$%&'*+/=?^_`{|}~-]";
// What stands before and after decides: no more is needed than the ends that touch the "@" and the first dot.
const email = new RegExp(`${local}@[a-z0-9](?:[a-z0-9-]*[a-z0-9])?\\.[a-z0-9]`);

/** Whether a text holds an e-mail address in lower-case letters. */
export const isEmail: SemanticTest = value => typeof value === 'string' && email.test(value);

const builtIn: Record<string, SemanticTest> = { Email: isEmail };

/** Which tests are on: all (`true`), none, or those that a record names; its functions are tests of the caller's own. */
export function chooseSemanticTypes(
	choice: boolean | Record<string, boolean | SemanticTest>,
): Map<string, SemanticTest> {
	if (typeof choice === 'boolean') return new Map(choice ? Object.entries(builtIn) : []);
	const chosen = Object.keys(choice)
		.filter(name => choice[name] === true)
		.map(name => name.toLowerCase());
	const own = Object.entries(choice).filter((entry): entry is [string, SemanticTest] => typeof entry[1] === 'function');
	return new Map([...Object.entries(builtIn).filter(([name]) => chosen.includes(name.toLowerCase())), ...own]);
}
