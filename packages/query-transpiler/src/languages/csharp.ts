/*
 * Writes C# code: small functions for single values, and `driver` for a whole program that runs a
 * query and prints its result. Values come back as text, and the namespaces they use are
 * registered through `need` at the moment the text is made, so the imports follow from what was
 * written.
 */
import { quote } from '../strings';
import type { Language } from './language';
import { capitalized, fitsInt32, getCalls, indentBy, layOut, utcFields, writeDouble } from './layout';

const string = (value: string) => quote(value, '"');
const padding = ' ';
const inMain = '        ';

export const csharp: Language = ({ need }) => {
	const system = (code: string) => {
		need('System');
		return code;
	};
	const construct = (name: string, args: readonly string[]) => {
		need('VeltoDB');
		return `new ${name}(${args.join(', ')})`;
	};
	return {
		import: module => `using ${module};`,
		null: 'null',
		boolean: String,
		string,
		integer: digits => (fitsInt32(digits) ? digits : `${digits}L`),
		long: digits => `${digits}L`,
		double: value => writeDouble(value, 'double.NaN', 'double.PositiveInfinity'),
		decimal128: digits => construct('Decimal128', [string(digits)]),
		// Without digits the constructor gets no argument, which makes a new id when the program
		// runs.
		objectId: hex => construct('ObjectId', hex ? [string(hex)] : []),
		binary: (base64, subtype) => construct('Binary', [system(`Convert.FromBase64String(${string(base64)})`), subtype]),
		date(date) {
			if (!date) return system('DateTime.UtcNow');
			return system(`new DateTime(${utcFields(date)}, DateTimeKind.Utc)`);
		},
		dateFromNow: milliseconds => system(`DateTime.UtcNow.AddMilliseconds(${milliseconds})`),
		dateText: () => system('DateTime.UtcNow.ToString("R")'),
		now: () => system('DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()'),
		construct,
		// At depth 0 the array is typed as documents. Deeper arrays may mix values, so they are
		// `object[]`, which needs no namespace of the driver.
		array(elements, depth) {
			if (!depth) need('VeltoDB');
			return `new ${depth ? 'object' : 'Document'}[] {${layOut(elements, depth, { padding })}}`;
		},
		object(members, depth) {
			if (!members.length) return construct('Document', []);
			need('VeltoDB');
			const pairs = members.map(([key, value]) => `{ ${string(key)}, ${value} }`);
			return `new Document {${layOut(pairs, depth, { padding })}}`;
		},
		// The cast binds to the left operand before the division, so 1 and 2 give 0.5 and not the
		// 0 of integer division.
		divide: (left, right) => `(double) ${left} / ${right}`,
		driver(program) {
			const { uri, variable, code, method } = program;
			const calls = getCalls(program, string);
			const indent = `${inMain}        `;
			const chain = calls.map(([call, argument]) => `${indent}.${capitalized(call)}(${indentBy(indent, argument)})`);
			// A delete yields one object with a count, while the other methods yield documents to
			// loop over. The line break carries its own 16 spaces because the template below
			// indents just the first line.
			const output =
				method === 'deleteMany'
					? 'Console.WriteLine(result.DeletedCount);'
					: 'foreach (var document in result)\n                Console.WriteLine(document);';
			// `construct` runs while the template is filled in, so VeltoDB gets registered even
			// when the query itself contains no driver type.
			return system(`class Program
{
    static void Main()
    {
        var ${variable} = ${indentBy(inMain, code)};

        using (var client = ${construct('VeltoClient', [string(uri)])})
        {
            var result = client
${chain.join('\n')};
            ${output}
        }
    }
}`);
		},
	};
};
