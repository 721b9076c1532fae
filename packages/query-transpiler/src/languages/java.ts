/*
 * Turns values and whole queries into Java source text. The writers return pieces of code, and
 * those that use a class also pass its full name to `need` through `from`, so that `import` can
 * later write a line for it. Inner values are written first, and `array` and `object` receive them
 * as finished code. `driver` sets the finished query into a class with a main method.
 */
import { quote } from '../strings';
import { createBuilders } from './java-builders';
import type { Language } from './language';
import { add, fitsInt32, fitsOnLine, getCalls, indentBy, layOut, writeDouble } from './layout';

const indent = '    ';
const string = (value: string) => quote(value, '"');
/**
 * A bare literal is an int in Java and ends at 2147483647, so 2147483648 is written `2147483648L`;
 * without the suffix it wouldn't compile.
 */
const integer = (digits: string) => (fitsInt32(digits) ? digits : `${digits}L`);
const now = 'System.currentTimeMillis()';

export const java: Language = ({ need }) => {
	const from = (name: string, code: string) => {
		need(name);
		return code;
	};
	const construct = (name: string, args: readonly string[]) =>
		from(`veltodb.${name}`, `new ${name}(${args.join(', ')})`);
	const writers = {
		import: (module: string) => `import ${module};`,
		null: 'null',
		boolean: String,
		string,
		integer,
		long: (digits: string) => `${digits}L`,
		double: (value: number) => writeDouble(value, 'Double.NaN', 'Double.POSITIVE_INFINITY'),
		decimal128: (digits: string) => construct('Decimal128', [string(digits)]),
		objectId: (hex?: string) => construct('ObjectId', hex ? [string(hex)] : []),
		binary: (base64: string, subtype: string) =>
			construct('Binary', [from('java.util.Base64', `Base64.getDecoder().decode(${string(base64)})`), subtype]),
		date(date?: Date) {
			if (!date) return from('java.util.Date', 'new Date()');
			// `Date.from` takes an Instant, so this one value needs two imports.
			const instant = from('java.time.Instant', `Instant.parse(${string(date.toISOString())})`);
			return from('java.util.Date', `Date.from(${instant})`);
		},
		dateFromNow: (milliseconds: number) => from('java.util.Date', `new Date(${add(now, milliseconds, integer)})`),
		dateText: () => from('java.util.Date', 'new Date().toString()'),
		now: () => now,
		construct,
		array(elements: readonly string[], depth: number) {
			// A null alone gets a type, or it would be taken for the list.
			const members = elements.length === 1 && elements[0] === 'null' ? ['(Object) null'] : elements;
			return from('java.util.Arrays', `Arrays.asList(${layOut(members, depth)})`);
		},
		object(members: readonly (readonly [key: string, value: string])[], depth: number) {
			const pairs = members.map(([key, value]) => `${string(key)}, ${value}`);
			const separator = fitsOnLine(pairs) ? '' : `\n${indent.repeat(depth + 1)}`;
			// The first pair goes to the constructor and the others are appended: a 1 and b 2 give
			// `new Document("a", 1).append("b", 2)`, and no members give `new Document()`.
			let code = construct('Document', pairs.slice(0, 1));
			for (const pair of pairs.slice(1)) code += `${separator}.append(${pair})`;
			return code;
		},
		// The cast binds before the slash, so 7 and 2 give 3.5, where two integers would give 3.
		divide: (left: string, right: string) => `(double) ${left} / ${right}`,
	};
	return {
		...writers,
		builders: createBuilders(need, writers),
		driver(program) {
			const { uri, variable, code, method } = program;
			// The calls stand two levels below `var result`, which is itself at the third.
			const inTry = indent.repeat(5);
			const chain = getCalls(program, string).map(
				([call, argument]) => `${inTry}.${call}(${indentBy(inTry, argument)})`,
			);
			// Of an empty list nobody could tell what it is a list of.
			const type =
				variable === 'pipeline' ? from('java.util.List', `List<${from('veltodb.Document', 'Document')}>`) : 'var';
			// For the loop, `from` returns `result` but notes Document, because the loop names
			// that type.
			const output =
				method === 'deleteMany'
					? 'System.out.println(result.getDeletedCount());'
					: `for (Document document : ${from('veltodb.Document', 'result')}) {
                System.out.println(document);
            }`;
			return `public class Main {
    public static void main(String[] arguments) {
        ${type} ${variable} = ${indentBy(indent.repeat(2), code)};

        try (VeltoClient client = ${construct('VeltoClient', [string(uri)])}) {
            var result = client
${chain.join('\n')};
            ${output}
        }
    }
}`;
		},
	};
};
