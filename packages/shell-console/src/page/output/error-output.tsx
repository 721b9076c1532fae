/*
 * Recognizes errors among the shell's values and shows them. `isError` is the check to make before
 * the rest is used, since the other functions rely on the fields it finds. `describeError` gives
 * the line that is always visible, and is exported for use as plain text too; `ErrorOutput` adds
 * the details and the stack once the user expands it.
 */
import { describeFailure, type WriteEffect } from '@gannet/driver';
import { makerPage } from '@gannet/gannet-build-settings';
import { css, Icon, IconButton, Link, palette } from '@gannet/gannet-components/page';
import { isShouldReportAsBugError } from '@gannet/shell-errors';
import { useState } from 'react';
import { LineWithIcon } from './line-with-icon';
import { Preformatted, SimpleTypeOutput } from './simple-output';

interface ErrorValue {
	name: string;
	message: string;
	stack: string;
	codeName?: string;
	code?: unknown;
	errInfo?: unknown;
	result?: unknown;
	/** What a bulk write to several collections has done; such an error has no `result`. */
	partialResult?: unknown;
	effect?: WriteEffect;
}

/**
 * Goes by the shape and not by `instanceof`, so plain objects with both strings count as errors
 * too. `Object()` turns null and undefined into an empty object, which fails the check.
 */
export function isError(value: unknown): value is ErrorValue {
	const { message, stack } = Object(value) as Partial<ErrorValue>;
	return typeof message === 'string' && typeof stack === 'string';
}

/**
 * A `result` of null also gives way to `partialResult`.
 */
const findResult = ({ result, partialResult }: ErrorValue) => result ?? partialResult;

/** What an error says in its first line. When a bulk write fails in its midst, most of it may be done. */
export function describeError(error: ErrorValue): string {
	// Without a result this is an empty object, so all counts are 0 and only the failure is
	// described.
	const result = Object(findResult(error)) as Record<string, unknown>;
	// Counts of zero are left out: an `insertedCount` of 3 and a `deletedCount` of 0 put `3
	// inserted. ` before the failure.
	const done = ['inserted', 'modified', 'upserted', 'deleted'].flatMap(name => {
		const count = Number(result[`${name}Count`] ?? 0);
		return count > 0 ? [`${count} ${name}`] : [];
	});
	return (done.length ? `${done.join(', ')}. ` : '') + describeFailure(error);
}

const nameStyle = css({
	padding: 0,
	border: 'none',
	background: 'none',
	font: 'inherit',
	fontWeight: 'bold',
	color: 'inherit',
	textDecoration: 'underline',
	cursor: 'pointer',
});
const textStyle = css({ color: 'var(--console-color)' });
const stackStyle = css({ paddingLeft: 6, borderLeft: `3px solid ${palette.red.base}` });
const toggleStyle = css({ width: 16, height: 16 });

/** The message of an error. All else that is known of it shows on demand. */
export function ErrorOutput({ value }: { value: ErrorValue }) {
	const { name, codeName, message, stack, errInfo } = value;
	const result = findResult(value);
	const [isExpanded, setIsExpanded] = useState(false);
	const toggle = () => setIsExpanded(!isExpanded);
	// `isError` doesn't check `name`, so it may be missing here. With a `codeName` the label reads
	// like `name[codeName]`; if both are missing, the button says `Error`.
	const label = (name ?? '') + (codeName ? `[${codeName}]` : '');
	return (
		<LineWithIcon
			icon={
				<IconButton aria-label="Error details" aria-expanded={isExpanded} className={toggleStyle} onClick={toggle}>
					<Icon glyph={isExpanded ? 'CaretDown' : 'CaretRight'} size="xsmall" />
				</IconButton>
			}
		>
			<Preformatted>
				<button type="button" className={nameStyle} aria-expanded={isExpanded} onClick={toggle}>
					{label || 'Error'}:
				</button>{' '}
				<span className={textStyle}>{describeError(value)}</span>
			</Preformatted>
			{isExpanded && (
				<div className={textStyle}>
					{isShouldReportAsBugError(value) && (
						<div>
							This is an error inside veltosh. Please{' '}
							<Link href={makerPage('/support/veltosh/')} target="_blank" rel="noreferrer">
								file a bug report for the VELTOSH project
							</Link>
							.
						</div>
					)}
					{errInfo !== undefined && (
						<div>
							Additional information:
							<SimpleTypeOutput value={errInfo} />
						</div>
					)}
					{result !== undefined && (
						<div>
							Result:
							<SimpleTypeOutput value={result} />
						</div>
					)}
					<div className={stackStyle}>
						<Preformatted>{stack.split('\n').slice(message.split('\n').length).join('\n')}</Preformatted>
					</div>
				</div>
			)}
		</LineWithIcon>
	);
}
