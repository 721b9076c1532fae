import { VisuallyHidden } from '@gannet/gannet-components/page';
import { memo, useState } from 'react';
import { describeError, isError } from './error-output';
import { inspect } from './inspect';
import type { ShellOutputEntry } from './output-entry';

const maxLength = 300;
const maxEntries = 20;

function toText({ type, value }: ShellOutputEntry): string {
	if (isError(value)) return `${value.name}: ${describeError(value)}`;
	if (type === 'ShowDatabasesResult' || type === 'ShowCollectionsResult') {
		return (value as { name: string }[]).map(({ name }) => name).join(', ');
	}
	const { documents } = Object(value) as { documents?: unknown[] };
	const shown = Array.isArray(documents) ? documents.slice(0, 3) : value;
	return typeof shown === 'string' ? shown : inspect(shown);
}

/** As much as somebody wants to hear of an entry. */
function shorten(entry: ShellOutputEntry): string {
	const text = toText(entry);
	return text.length > maxLength ? `${text.slice(0, maxLength)}…` : text;
}

const Told = memo(function Told({ entry }: { entry: ShellOutputEntry }) {
	return <div>{shorten(entry)}</div>;
});

/**
 * Tells screen readers what comes while the console is shown. The output itself can't: scrolling draws it anew, and old lines
 * would be read again.
 */
export function OutputLog({ output }: { output: readonly ShellOutputEntry[] }) {
	const [lastKnown] = useState(() => output.at(-1)?.key ?? -1);
	const isNews = ({ key, format, value }: ShellOutputEntry) =>
		key > lastKnown && format !== 'input' && value !== undefined;
	return (
		<VisuallyHidden role="log" aria-label="Shell output">
			{output
				.slice(-maxEntries)
				.filter(isNews)
				.map(entry => (
					<Told key={entry.key} entry={entry} />
				))}
		</VisuallyHidden>
	);
}
