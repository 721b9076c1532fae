import { memo } from 'react';
import { readEntry } from './entry-text';
import { NearView } from './near-view';
import type { ShellOutputEntry } from './output-entry';
import { ShellOutputLine } from './shell-output-line';
import { lineHeight } from './simple-output';

/** How high entries were when they were last drawn. */
const heights = new WeakMap<ShellOutputEntry, number>();

/** So many of the last entries are drawn at once: that is where the user looks. */
const drawnAtOnce = 20;

const Entry = memo(function Entry({ entry, isRecent }: { entry: ShellOutputEntry; isRecent: boolean }) {
	return (
		<NearView
			height={heights.get(entry) ?? lineHeight}
			startsDrawn={isRecent}
			read={() => readEntry(entry)}
			onHide={height => heights.set(entry, height)}
		>
			<ShellOutputLine entry={entry} />
		</NearView>
	);
});

/** What was typed, and what came of it. */
export const ShellOutput = ({ output }: { output: readonly ShellOutputEntry[] }) =>
	output.map(
		(entry, index) =>
			entry.value !== undefined && (
				<Entry key={`shell-output-entry-${entry.key}`} entry={entry} isRecent={index >= output.length - drawnAtOnce} />
			),
	);
