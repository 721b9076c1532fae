/*
 * Shows shell commands for finding and inserting documents, made out for the user's own collection
 * and shard key. `getExamples` builds the texts and `ExampleCommands` draws one code block for
 * each.
 */
import { Body, Code, css, Label, Language, Link, Subtitle, spacing } from '@gannet/gannet-components/page';
import { Namespace } from '@gannet/veltodb-ns';
import type { ShardKey } from '../sharding';
import { docs } from './docs';

const exampleStyle = css({ display: 'grid', gap: spacing[100] });

/** What a user can copy into a shell. */
function getExamples(namespace: string, { fields }: ShardKey) {
	const { database, collection } = new Namespace(namespace);
	// Quoting by `JSON.stringify` keeps a name with dots or quotation marks a valid key: `user.id`
	// gives `"location": "US-NY", "user.id": "<id_value>"`.
	const key = `"location": "US-NY", ${JSON.stringify(fields[1]?.name)}: "<id_value>"`;
	// Brackets work for collection names that `db.name` can't express. Database `shop` and
	// collection `my-orders` give `use shop`, then `db["my-orders"].find(…)` on the next line.
	const write = (command: string) => `use ${database}\ndb[${JSON.stringify(collection)}].${command}`;
	return [
		{ name: 'finding-documents', title: 'Finding documents', code: write(`find({${key}})`) },
		{
			name: 'inserting-documents',
			title: 'Inserting documents',
			code: write(`insertOne({${key},...<other fields>})`),
		},
	];
}

/**
 * The parts in angle brackets are left for the user to replace, so the commands don't run as they
 * are.
 */
export const ExampleCommands = ({ namespace, shardKey }: { namespace: string; shardKey: ShardKey }) => (
	<>
		<Subtitle as="h2">Example commands</Subtitle>
		<Body>
			Start querying your database with some of the most <Link href={docs.globalClusters}>common commands</Link> for
			Global Writes.
		</Body>
		<Body>
			Replace the text to perform operations on different documents. US-NY is an ISO 3166 location code referring to New
			York, United States. You can look up other ISO 3166 location codes below.
		</Body>
		{getExamples(namespace, shardKey).map(({ name, title, code }) => (
			<div key={name} className={exampleStyle}>
				<Label as="span">{title}</Label>
				<Code language={Language.JavaScript} aria-label={title} data-testid={`sample-${name}`}>
					{code}
				</Code>
			</div>
		))}
	</>
);
