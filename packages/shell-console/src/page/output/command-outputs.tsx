/*
 * Turns the results of shell commands into React elements. Database sizes and profile entries
 * first become plain text in `databasesText` and `profileText`, which are exported so that the
 * same text can be had without drawing it. Help, collections and banners are laid out here, while
 * documents and statistics go on to the shared object and value outputs.
 */
import { css, HorizontalRule, Link, palette } from '@gannet/gannet-components/page';
import { __ } from '@gannet/shell-messages';
import { Fragment } from 'react';
import { inspect } from './inspect';
import { ObjectOutput, Preformatted, SimpleTypeOutput } from './simple-output';

// One component for each result of a command. What they get is specified by the shell's result types.

interface HelpValue {
	help?: string;
	docs?: string;
	attr?: { name?: string; description: string }[];
}

/**
 * The fixed layout holds the name column at a quarter of the width whatever the names' length, so
 * long ones wrap. `pre-line` keeps the line breaks within descriptions.
 */
const helpStyle = css({
	'& table': { width: '100%', tableLayout: 'fixed' },
	'& th, & td': { textAlign: 'left', verticalAlign: 'top', overflowWrap: 'anywhere' },
	'& th': { width: '25%', fontWeight: 'bold' },
	'& td': { whiteSpace: 'pre-line' },
});

export const HelpOutput = ({ value: { help, docs, attr = [] } }: { value: HelpValue }) => (
	<div className={helpStyle}>
		{help && <Preformatted>{help}</Preformatted>}
		{attr.length > 0 && (
			<table>
				<tbody>
					{attr.map(({ name, description }) => (
						<tr key={name ?? description}>
							<th scope="row">{name}</th>
							<td>{description}</td>
						</tr>
					))}
				</tbody>
			</table>
		)}
		{docs && (
			<div>
				{__('cli-repl.args.moreInformation')}{' '}
				<Link href={docs} target="_blank" rel="noreferrer">
					{docs}
				</Link>
			</div>
		)}
	</div>
);

const units = ['B', 'KiB', 'MiB', 'GiB', 'TiB', 'PiB', 'EiB'];

/**
 * Picks the unit by powers of 1024: 1536 has a log2 of about 10.58, so the power is 1 and the text
 * is `1.50 KiB`. Zero is raised to 1 for the logarithm only and gives `0 B`; sizes beyond the last
 * unit stay in EiB.
 */
function formatSize(bytes: number): string {
	const power = Math.min(Math.floor(Math.log2(Math.max(bytes, 1)) / 10), units.length - 1);
	return `${(bytes / 1024 ** power).toFixed(bytes > 1000 ? 2 : 0)} ${units[power]}`;
}

export function databasesText(value: { name: string; sizeOnDisk: number | bigint }[]): string {
	// Sizes may be bigints, on which `Math.max` and `Math.log2` throw, hence the conversion.
	const rows = value.map(({ name, sizeOnDisk }) => [name, formatSize(Number(sizeOnDisk))] as const);
	// Without rows this is -Infinity, which does no harm: nothing is padded then and the text is
	// empty.
	const widthOf = (column: 0 | 1) => Math.max(...rows.map(row => row[column].length));
	const [names, sizes] = [widthOf(0), widthOf(1)];
	return rows.map(([name, size]) => `${name.padEnd(names)}  ${size.padStart(sizes)}`).join('\n');
}

export const ShowDbsOutput = ({ value }: { value: Parameters<typeof databasesText>[0] }) => (
	<Preformatted>{databasesText(value)}</Preformatted>
);

const systemStyle = css({ color: palette.gray.base });

export function ShowCollectionsOutput({ value }: { value: { name: string; badge?: string }[] }) {
	const isSystem = ({ name }: { name: string }) => /^(system|enxcol_)\./.test(name);
	// System collections go last; within both groups the given order stays.
	const collections = [...value.filter(collection => !isSystem(collection)), ...value.filter(isSystem)];
	// Badges line up one space after the longest name: with `orders` and `users` the width is 7,
	// so `users` is followed by two spaces.
	const width = Math.max(...value.map(({ name }) => name.length)) + 1;
	return (
		<Preformatted>
			{collections.map(({ name, badge }) => (
				<Fragment key={name}>
					<strong className={isSystem({ name }) ? systemStyle : undefined}>{name}</strong>
					{badge && `${' '.repeat(width - name.length)}${badge}`}
					{'\n'}
				</Fragment>
			))}
		</Preformatted>
	);
}

const headingStyle = css({ margin: 0, fontSize: 'inherit' });

export const ShowBannerResultOutput = ({ value }: { value?: { header?: string; content?: string } }) => (
	<>
		{value?.header && <h3 className={headingStyle}>{value.header}</h3>}
		{value?.content && <Preformatted>{value.content}</Preformatted>}
	</>
);

export const StatsResultOutput = ({ value }: { value: Record<string, unknown> }) =>
	Object.entries(value).map(([name, stats], index) => (
		<Fragment key={name}>
			{index > 0 && <HorizontalRule />}
			<h4 className={headingStyle}>{name}</h4>
			<SimpleTypeOutput raw={typeof stats === 'string'} value={stats} />
		</Fragment>
	));

interface CursorValue {
	documents: Record<string, unknown>[];
	cursorHasMore: boolean;
}

/**
 * An empty result shows as blank here, whereas `CursorIterationResultOutput` says that there is no
 * cursor.
 */
export const CursorOutput = ({ value }: { value: CursorValue }) =>
	value.documents.length ? <CursorIterationResultOutput value={value} /> : <Preformatted />;

export function CursorIterationResultOutput({ value: { documents, cursorHasMore } }: { value: CursorValue }) {
	if (!documents.length) return <div>{__('shell-api.classes.Cursor.iteration.no-cursor')}</div>;
	return (
		<>
			{documents.map((document, index) => (
				<ObjectOutput key={index} value={document} />
			))}
			{cursorHasMore && <Preformatted>{__('shell-api.classes.Cursor.iteration.type-it-for-more')}</Preformatted>}
		</>
	);
}

interface ProfileValue {
	count: number;
	result: ({ op: string; ns: string; millis: number; ts: Date } & Record<string, unknown>)[];
}

const emptyProfile = [
	'db.system.profile is empty.',
	'Use db.setProfilingLevel(2) will enable profiling.',
	'Use db.getCollection("system.profile").find() to show raw profile entries.',
].join('\n');

/**
 * The first 24 characters of a date's string end with the seconds, as in `Thu Jan 01 1970
 * 00:00:00`, which drops the time zone. Fields without a place in the first line follow in the
 * second as `name:value`.
 */
const describeOperation = ({ op, ns, millis, ts, ...details }: ProfileValue['result'][number]) =>
	[
		`${op}    ${ns} ${millis}ms ${String(ts).slice(0, 24)}`,
		Object.entries(details)
			.map(([name, value]) => `${name}:${typeof value === 'object' ? inspect(value) : value}`)
			.join(' '),
	].join('\n');

/**
 * `count` alone decides whether the hint is shown; the length of `result` isn't looked at.
 */
export const profileText = ({ count, result }: ProfileValue) =>
	count === 0 ? emptyProfile : result.map(describeOperation).join('\n\n');

export const ShowProfileOutput = ({ value }: { value: ProfileValue }) => (
	<SimpleTypeOutput raw value={profileText(value)} />
);
