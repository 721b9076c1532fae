/*
 * Shows the export that is being set up as code for the shell. The state of the export store is
 * printed as an aggregation if it has one and as a find otherwise, then laid out and put into a
 * block that can be copied. Printing and layout are separate steps, so the printers needn't care
 * about spaces or line breaks.
 */
import { Body, Code, css, Language, spacing } from '@gannet/gannet-components/page';
import { prettify } from '@gannet/gannet-editor/page';
import { Namespace } from '@gannet/veltodb-ns';
import { stringify } from '@gannet/veltodb-query-parser';
import type { ExportAggregation, ExportQuery } from '../../exporter';
import { queryHasProjection } from '../../projection';
import { type ExportState, exportStore, getExportQuery } from './export-store';

/** Whatever the name holds, it can't end the text that it stands in. */
const printCollection = (namespace: string) => `db.getCollection(${stringify(new Namespace(namespace).collection)})`;

/**
 * Builds the find and a chain of calls for the options that are set. A query with only a limit of
 * 5 gives a find with an empty filter, followed by ".limit(5)".
 */
function printQuery(namespace: string, query: ExportQuery): string {
	const { filter = {}, projection, collation, hint, sort, limit, skip } = query;
	const args = [filter, ...(queryHasProjection(query) ? [projection] : [])].map(stringify);
	// Options that are missing are dropped by the filter below, and so is a limit or skip of 0,
	// which would change nothing in the shell either.
	return [
		`${printCollection(namespace)}.find(${args.join(',')})`,
		collation && `.collation(${stringify(collation)})`,
		hint && `.hint(${stringify(hint)})`,
		sort && `.sort(${stringify(sort)})`,
		limit && `.limit(${limit})`,
		skip && `.skip(${skip})`,
	]
		.filter(Boolean)
		.join('');
}

function printAggregation(namespace: string, { stages, options = {} }: ExportAggregation): string {
	// Options that are null or undefined count as not given. If none is left, the second argument
	// goes away together with its comma.
	const given = Object.entries(options).filter(([, value]) => value !== undefined && value !== null);
	const printed = given.length ? `,${stringify(Object.fromEntries(given))}` : '';
	return `${printCollection(namespace)}.aggregate([${stages.map(stringify).join(',')}]${printed});`;
}

/**
 * An aggregation takes precedence: the query of the state is looked at only when there is none.
 */
const printCode = (state: ExportState) =>
	state.aggregation
		? printAggregation(state.namespace, state.aggregation)
		: printQuery(state.namespace, getExportQuery(state));

/** What can't be laid out is still worth reading. */
function layOut(code: string): string {
	try {
		return prettify(code, 'javascript', { singleQuote: true });
	} catch {
		return code;
	}
}

const previewStyle = css({ display: 'grid', gap: spacing[200], marginBottom: spacing[400] });

/**
 * The wrapper can be focused by code but not with the Tab key, so it shows no outline when that
 * happens.
 */
const unmarkedStyle = css({ '&:focus': { outline: 'none' } });
/** However long it is, what must be chosen below it stays in sight. */
const codeStyle = css({ maxHeight: '30vh', overflow: 'auto' });

/** The code with which the shell gives the same documents. */
export function CodePreview() {
	const isAggregation = exportStore.useSelector(state => state.aggregation !== undefined);
	const code = exportStore.useSelector(printCode);
	return (
		<div className={previewStyle}>
			<Body>Export results from the {isAggregation ? 'aggregation' : 'query'} below</Body>
			<div
				id="export-collection-code-preview-wrapper"
				data-testid="export-collection-code-preview-wrapper"
				tabIndex={-1}
				className={unmarkedStyle}
			>
				<Code language={Language.JavaScript} copyable className={codeStyle}>
					{layOut(code)}
				</Code>
			</div>
		</div>
	);
}
