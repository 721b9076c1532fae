/*
 * Draws one entry of the output as a line: an icon picked by its format, and beside it the value.
 * The value goes through tests in a fixed order, by format, kind of value and type, and the first
 * that fits decides how it is drawn.
 */
import { css, Icon, palette } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import {
	CursorIterationResultOutput,
	CursorOutput,
	HelpOutput,
	ShowBannerResultOutput,
	ShowCollectionsOutput,
	ShowDbsOutput,
	ShowProfileOutput,
	StatsResultOutput,
} from './command-outputs';
import { ErrorOutput, isError } from './error-output';
import { LineWithIcon } from './line-with-icon';
import type { ShellOutputEntry } from './output-entry';
import { ObjectOutput, Preformatted, SimpleTypeOutput } from './simple-output';

const lineStyle = css({ padding: '0 8px' });
const errorStyle = css({ color: 'var(--console-error-color)' });

const renderers: Record<string, (props: { value: never }) => ReactNode> = {
	Help: HelpOutput,
	ShowDatabasesResult: ShowDbsOutput,
	StatsResult: StatsResultOutput,
	ListCommandsResult: SimpleTypeOutput,
	ShowCollectionsResult: ShowCollectionsOutput,
	ShowBannerResult: ShowBannerResultOutput,
	Cursor: CursorOutput,
	AggregationCursor: CursorOutput,
	CursorIterationResult: CursorIterationResultOutput,
	ShowProfileResult: ShowProfileOutput,
};

const icons = {
	input: <Icon glyph="ChevronRight" aria-label="Input" size="xsmall" fill={palette.gray.base} />,
	output: <Icon glyph="ChevronLeft" aria-label="Output" size="xsmall" fill={palette.gray.base} />,
	error: <Icon glyph="XWithCircle" aria-label="Error" size="xsmall" />,
};

function Value({ entry: { format, type, value } }: { entry: ShellOutputEntry }) {
	const isText = typeof value === 'string';
	// Typed input and bare names are shown as they were written, with their line breaks, and not
	// as highlighted code.
	if (format === 'input' || (isText && (!type || type === 'Database' || type === 'Collection'))) {
		return <Preformatted>{value as string}</Preformatted>;
	}
	// The renderers below take objects. null needs a test of its own, since typeof null is
	// 'object'.
	if (typeof value !== 'object' || value === null) {
		return <SimpleTypeOutput value={value} raw={isText && type === 'InspectResult'} />;
	}
	// A type without a renderer, such as 'Document', ends as inspected code. The shell gives
	// errors no type, so they are recognised by their value.
	const Renderer = renderers[type ?? ''];
	if (Renderer) return <Renderer value={value as never} />;
	return isError(value) ? <ErrorOutput value={value} /> : <ObjectOutput value={value} />;
}

export const ShellOutputLine = ({ entry }: { entry: ShellOutputEntry }) => (
	<LineWithIcon
		icon={icons[entry.format]}
		className={entry.format === 'error' ? `${lineStyle} ${errorStyle}` : lineStyle}
	>
		<Value entry={entry} />
	</LineWithIcon>
);
