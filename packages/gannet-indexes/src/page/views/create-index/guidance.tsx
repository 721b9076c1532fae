/*
 * Draws the guided part of the create dialog, where an index starts either from its fields or from
 * a sample query. The chosen flow, the query, the suggestions and the covered fields live in the
 * guidance slice, and the field lines in the index draft, so both survive a switch between the
 * flows although only one section is mounted. From fields, the section can show the equivalent
 * command and example queries; from a query, it asks a thunk for a suggested index and shows that
 * as a command. Both commands are printed by the same component.
 */
import type { IndexKeyPair } from '@gannet/data-service-types';
import {
	Body,
	Button,
	Code,
	css,
	InfoSprinkle,
	InsightsChip,
	KeylineCard,
	Label,
	Language,
	Link,
	ModalHeader,
	ParagraphSkeleton,
	RadioBox,
	RadioBoxGroup,
	Subtitle,
	spacing,
	Toggle,
	Tooltip,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor, createQueryAutocompleter } from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { Namespace } from '@gannet/veltodb-ns';
import { parseFilter, stringify, toJSString } from '@gannet/veltodb-query-parser';
import { useId, useMemo, useState } from 'react';
import { keyValues } from '../../state/create-index';
import { type GuidanceFlow, suggestIndexFor } from '../../state/guidance';
import { indexesStore } from '../../state/store';
import { indexDocs } from '../index-docs';
import { getCoveredQueries, getPatternQueries } from './covered-queries';
import { FieldLines } from './field-lines';
import { useDialogTracking } from './use-dialog-tracking';

const sectionStyle = css({ display: 'grid', gap: spacing[300] });
const headingStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[200] });
const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const frameStyle = css({ padding: spacing[400] });
const patternStyle = css({ textDecoration: 'underline' });

/**
 * Takes the place of the plain header and shows advice where that one shows the namespace.
 */
export function GuidanceHeader() {
	const track = useDialogTracking();
	return (
		<ModalHeader
			title="Create Index"
			subtitle={
				<>
					The best indexes for your application should consider a number of factors, such as your data model, and the
					queries you use most often. To learn more about indexing best practices, read the{' '}
					<Link
						href={indexDocs.strategies}
						target="_blank"
						onClick={() => track('Index Strategies Documentation Clicked')}
					>
						Index Strategies Documentation
					</Link>
					.
				</>
			}
		/>
	);
}

/**
 * The keys are the values of the radio boxes and of `currentTab`. The labels are also part of the
 * event names, as in 'Start with a Query Tab Clicked', so rewording a label renames its event.
 */
const flows = { IndexFlow: 'Start with an Index', QueryFlow: 'Start with a Query' };

/** Leads to the fields of an index, from the fields or from a query. */
export function GuidedFields() {
	const dispatch = indexesStore.useDispatch();
	const flow = indexesStore.useSelector(state => state.guidance.currentTab);
	const track = useDialogTracking();
	return (
		<>
			<RadioBoxGroup
				aria-label="How to start"
				value={flow}
				onChange={({ target }) => {
					// The target's value is typed as a plain string; the cast holds because the
					// two boxes below carry just the keys of `flows`.
					const currentTab = target.value as GuidanceFlow;
					track(`${flows[currentTab]} Tab Clicked`);
					dispatch({ type: 'gannet-indexes/create-index/tab-updated', currentTab });
				}}
			>
				<RadioBox value="IndexFlow">{flows.IndexFlow}</RadioBox>
				<RadioBox value="QueryFlow">{flows.QueryFlow}</RadioBox>
			</RadioBoxGroup>
			{flow === 'IndexFlow' ? <IndexSection /> : <QuerySection />}
		</>
	);
}

/**
 * Lets the user fill in the lines, then see them as a command or as example queries. The draft's
 * types are turned into key values through `keyValues`, and a type without an entry there is used
 * as it stands.
 */
function IndexSection() {
	const dispatch = indexesStore.useDispatch();
	const fields = indexesStore.useSelector(state => state.createIndex.fields);
	const hasChanges = indexesStore.useSelector(state => state.guidance.hasIndexFieldChanges);
	const covered = indexesStore.useSelector(state => state.guidance.coveredFields);
	const track = useDialogTracking();
	// Only the wish to see the code: it is shown while `isComplete` holds as well, and otherwise
	// the field lines come back so that the gaps can be filled. Being local, the wish is forgotten
	// when the other flow unmounts this section.
	const [isCodeShown, setIsCodeShown] = useState(false);
	const id = useId();
	const isComplete = fields.every(({ name, type }) => name && type);
	// One such field is enough to disable the example queries for the whole index, and it also
	// turns on the tooltip that says why.
	const isSpecial = fields.some(({ type }) => type === '2dsphere' || type === 'text');
	return (
		<div className={sectionStyle}>
			<div className={headingStyle}>
				<Subtitle as="h2">Input Index</Subtitle>
				<div className={rowStyle}>
					<Toggle
						id={id}
						size="xsmall"
						aria-label="Toggle Code Equivalent"
						disabled={!isComplete}
						checked={isCodeShown && isComplete}
						onChange={checked => {
							setIsCodeShown(checked);
							track('Code Equivalent Toggled', { toggled: checked ? 'On' : 'Off' });
						}}
					/>
					<Label htmlFor={id}>Code Equivalent</Label>
				</div>
			</div>
			<KeylineCard className={frameStyle}>
				{isCodeShown && isComplete ? (
					<CodeEquivalent
						fields={fields.map(({ name, type }) => [name, keyValues[type] ?? type])}
						onCopy={() => track('Input Index Copied')}
					/>
				) : (
					<FieldLines />
				)}
			</KeylineCard>
			<Tooltip
				enabled={isSpecial}
				trigger={
					<div>
						<Button
							size="small"
							disabled={!isComplete || isSpecial || !hasChanges}
							onClick={() => {
								track('Covered Queries Button Clicked');
								// Only names are passed on, as the examples don't depend on
								// directions. What is drawn below is `coveredFields` from the
								// guidance slice and not these live lines.
								const names = fields.map(({ name }) => name);
								dispatch({ type: 'gannet-indexes/create-index/covered-queries-fetched', fields: names });
							}}
						>
							Show covered queries
						</Button>
					</div>
				}
			>
				Example queries are unavailable for 2dsphere and text
			</Tooltip>
			{covered && <CoveredQueries fields={covered} />}
		</div>
	);
}

function CoveredQueries({ fields }: { fields: readonly string[] }) {
	const track = useDialogTracking();
	// For a, b, c the covered queries are {"a":1}, {"a":1,"b":2} and {"a":1,"b":2,"c":3}, one per
	// prefix, and the pattern is {"a":1,"c":{"$gt":2}}.sort({"b": 1}): equality on the first, sort
	// on the last but one, range on the last. Two fields give two patterns, one with the range and
	// one with the sort. A single field gives none, and then the part about ESR is left out.
	const patterns = getPatternQueries(fields);
	const block = (queries: string[]) => (
		<Code language={Language.JavaScript} copyable={false}>
			{queries.join('\n')}
		</Code>
	);
	return (
		<>
			<div className={rowStyle}>
				<Subtitle as="h2">Covered Queries</Subtitle>
				<InfoSprinkle>
					A covered query is a query that can be satisfied entirely using an index and does not have to examine any
					documents. If a query is covered, it is highly performant.
				</InfoSprinkle>
			</div>
			{block(getCoveredQueries(fields))}
			<Link
				href={indexDocs.queryOptimization}
				target="_blank"
				onClick={() => track('Covered Queries Learn More Clicked')}
			>
				Learn about covered queries
			</Link>
			{patterns.length > 0 && (
				<>
					<Body className={patternStyle}>
						Follow the Equality, Sort, Range (ESR) Rule. This index is great for queries that have this pattern:
					</Body>
					{block(patterns)}
					<Link href={indexDocs.equalitySortRange} target="_blank" onClick={() => track('ESR Learn More Clicked')}>
						Learn about ESR
					</Link>
				</>
			)}
		</>
	);
}

/**
 * Decides whether a suggestion can be asked for. Parsing alone doesn't suffice: the text must also
 * have its own braces, so an empty editor gives false whatever the parser makes of it. A parser
 * error only means that the text isn't finished yet and is not reported.
 */
function isDocumentText(text: string): boolean {
	try {
		parseFilter(text);
		return text.startsWith('{') && text.endsWith('}');
	} catch {
		return false;
	}
}

function QuerySection() {
	const dispatch = indexesStore.useDispatch();
	const namespace = indexesStore.useSelector(state => state.namespace);
	const serverVersion = indexesStore.useSelector(state => state.serverVersion);
	const guidance = indexesStore.useSelector(state => state.guidance);
	const { query, initialQuery, hasQueryChanges, fetchingSuggestionsState, indexSuggestions } = guidance;
	const track = useDialogTracking();
	const fields = useAutocompleteFields(namespace);
	// The query is in the store, so each keystroke renders this section again; the memo keeps the
	// editor from getting a new completer every time.
	const completer = useMemo(() => createQueryAutocompleter({ fields, serverVersion }), [fields, serverVersion]);
	// While this holds, the button is disabled, so a second request can't be started from here,
	// and a skeleton stands in for the result.
	const isFetching = fetchingSuggestionsState === 'fetching';
	return (
		<div className={sectionStyle}>
			{initialQuery && (
				<div className={rowStyle}>
					<InsightsChip /> We prefilled the query input below based on your recently run query
				</div>
			)}
			<Subtitle as="h2">Input Query</Subtitle>
			<KeylineCard className={frameStyle}>
				<CodemirrorMultilineEditor
					aria-label="Query"
					placeholder="Type a query: { field: 'value' }"
					text={query}
					onChangeText={query => dispatch({ type: 'gannet-indexes/create-index/clear-has-query-changes', query })}
					completer={completer}
					minLines={5}
					showLineNumbers={false}
					showFoldGutter={false}
					showAnnotationsGutter={false}
					copyable={false}
					formattable={false}
				/>
			</KeylineCard>
			<div>
				<Button
					size="small"
					disabled={!hasQueryChanges || isFetching || !isDocumentText(query)}
					onClick={() => {
						track('Suggested Index Button Clicked');
						// The request isn't awaited; its progress and result come back through
						// `fetchingSuggestionsState` and `indexSuggestions`.
						void dispatch(suggestIndexFor(query.trim()));
					}}
				>
					Show suggested index
				</Button>
			</div>
			{(isFetching || indexSuggestions) && <Subtitle as="h2">Suggested Index</Subtitle>}
			{isFetching && <ParagraphSkeleton />}
			{indexSuggestions && (
				<CodeEquivalent fields={indexSuggestions} onCopy={() => track('Index Suggestions Copied')} />
			)}
		</div>
	);
}

/** A record moves names that look like numbers; then a map takes its place. */
function toKeyText(fields: readonly IndexKeyPair[]): string {
	// The order of the fields is part of an index, but JavaScript objects list keys that look like
	// whole numbers first. The pairs b, 1 become an object with the keys 1, b; the first place
	// then differs from the pairs, and a Map, which keeps insertion order, is printed instead. The
	// pairs a, b pass the check and are printed as a plain object.
	const key = Object.fromEntries(fields);
	const isInOrder = Object.keys(key).every((name, place) => name === fields[place]?.[0]);
	return toJSString(isInOrder ? key : new Map(fields)) ?? '';
}

/**
 * Prints a createIndex command for pairs from either flow: the completed lines or the suggestion.
 * The caller passes `onCopy`, so that each flow reports its own event.
 */
function CodeEquivalent({ fields, onCopy }: { fields: readonly IndexKeyPair[]; onCopy: () => void }) {
	const { database, collection } = new Namespace(indexesStore.useSelector(state => state.namespace));
	const track = useDialogTracking();
	// Database and collection are given as strings and not as properties of `db`, so names that
	// aren't valid identifiers work too, and the command doesn't depend on which database is
	// current.
	const place = `db.getSiblingDB(${stringify(database)}).getCollection(${stringify(collection)})`;
	return (
		<div>
			<Code language={Language.JavaScript} onCopy={onCopy} data-testid="index-code">
				{`${place}.createIndex(${toKeyText(fields)});`}
			</Code>
			View programming language driver syntax{' '}
			<Link href={indexDocs.creating} target="_blank" onClick={() => track('View Programming Language Syntax Clicked')}>
				here
			</Link>
			.
		</div>
	);
}
