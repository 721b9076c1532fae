/*
 * Renders one option of the query, with its label, text and error state. The text lives in the
 * store: a change is dispatched as changeField, and the text and its validity come back through a
 * selector. Numeric options get a plain input, the others a document editor, and both share one
 * set of properties. useMistake words what is wrong with a text, for the input here as well as for
 * the message after a refused submit.
 */
import {
	css,
	cx,
	fontFamilies,
	Label,
	palette,
	spacing,
	useComplaintAfterPause,
	useDarkMode,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { DEFAULT_MAX_TIME_MS } from '@gannet/veltodb-query-parser';
import { type KeyboardEvent, useRef } from 'react';
import { explainMistake, type QueryOption } from '../query-options';
import { changeField, queryBarStore } from '../store';
import { DocumentOptionEditor } from './document-option-editor';

/**
 * These names also appear in the notice of the options toggle and in the refusal message, so a
 * change here shows in all three places.
 */
export const optionLabels: Record<QueryOption, string> = {
	filter: 'Filter',
	project: 'Project',
	sort: 'Sort',
	hint: 'Index Hint',
	collation: 'Collation',
	skip: 'Skip',
	limit: 'Limit',
	maxTimeMS: 'Max Time MS',
};

/**
 * A placeholder serves twice: as the hint in the empty field and, through useMistake, as the
 * example in the explanation of a mistake. It should therefore be a valid value for its option.
 */
const definitions: Record<QueryOption, { placeholder: string; isNumeric?: true }> = {
	filter: { placeholder: "Type a query: { field: 'value' }" },
	project: { placeholder: '{ field: 0 }' },
	sort: { placeholder: "{ field: -1 } or [['field', -1]]" },
	hint: { placeholder: '{ field: -1 }' },
	collation: { placeholder: "{ locale: 'simple' }" },
	skip: { placeholder: '0', isNumeric: true },
	limit: { placeholder: '0', isNumeric: true },
	maxTimeMS: { placeholder: String(DEFAULT_MAX_TIME_MS), isNumeric: true },
};

const { blue, gray, red } = palette;
const optionStyle = css({ display: 'flex', gap: spacing[200] });
/** At double size it has a line of its own. */
const wideStyle = css({ flex: '1 1 220px', minWidth: 0 });
const labelStyle = css({ flex: 'none', lineHeight: '28px', whiteSpace: 'nowrap' });
/** The first labels of the rows stand in one column. */
const wideLabelStyle = css({ width: 80 });
const frameStyle = css({
	flex: 1,
	minWidth: 0,
	padding: '1px 3px',
	border: '1px solid',
	borderRadius: 6,
	'&:focus-within': { borderColor: blue.base },
});
const frameColors = { light: css({ borderColor: gray.light2 }), dark: css({ borderColor: gray.dark2 }) };
/**
 * Focus is named again because frameStyle turns the border blue on focus. This style has to come
 * after it in cx, or an invalid field would look valid while the user types.
 */
const errorStyle = css({ '&, &:focus-within': { borderColor: red.base } });
const numberStyle = css({
	width: 80,
	height: 24,
	padding: `0 ${spacing[150]}px`,
	border: 'none',
	outline: 'none',
	background: 'none',
	color: 'inherit',
	font: `13px ${fontFamilies.code}`,
});
const placeholderColors = {
	light: css({ '&::placeholder': { color: gray.dark1 } }),
	dark: css({ '&::placeholder': { color: gray.light1 } }),
};

function usePlaceholder(option: QueryOption): string {
	const limit = usePreference('maxTimeMS');
	// Only a limit below the default changes the placeholder; undefined and 0 count as no limit.
	// If the default were 60000, a limit of 5000 would show "5000", while one of 90000 would leave
	// "60000".
	const isLimited = option === 'maxTimeMS' && limit && limit < DEFAULT_MAX_TIME_MS;
	return isLimited ? String(limit) : definitions[option].placeholder;
}

/** What keeps the text of an option from being applied. */
export function useMistake(option: QueryOption): string | undefined {
	const { string: text, valid } = queryBarStore.useSelector(state => state.fields[option]);
	// Only the filter has this prefix: "Type a query: { field: 'value' }" becomes "{ field:
	// 'value' }". If the wording in definitions changes, it must change here too.
	const example = usePlaceholder(option).replace('Type a query: ', '');
	return valid ? undefined : explainMistake(option, text, example);
}

/** One option of the query as text. Only the filter has no visible label. */
export function QueryOptionInput({ option, disabled }: { option: QueryOption; disabled: boolean }) {
	const dispatch = queryBarStore.useDispatch();
	const { string: text, valid } = queryBarStore.useSelector(state => state.fields[option]);
	const theme = useDarkMode() ? 'dark' : 'light';

	const { isNumeric } = definitions[option];
	const label = optionLabels[option];
	const id = `query-bar-option-input-${option}`;
	const labelId = `${id}-label`;
	const change = (text: string) => dispatch(changeField(option, text));
	// What both kinds of field have in common. The filter has no visible label to refer to, so it
	// carries its name itself.
	const input = {
		id,
		...(option === 'filter' ? { 'aria-label': label } : { 'aria-labelledby': labelId }),
		placeholder: usePlaceholder(option),
		disabled,
		onBlur: useEditReport(option, text),
	};
	const complaint = useComplaintAfterPause(useMistake(option), text);
	const mistakeId = `${id}-mistake`;
	// The invalid state, like the red border, follows the text at once, whereas the explanation
	// comes by way of useComplaintAfterPause. Until it is there, aria-describedby stays undefined,
	// as the element that it would name isn't rendered yet.
	const description = { 'aria-invalid': !valid, 'aria-describedby': complaint && mistakeId };
	return (
		<div className={cx(optionStyle, !isNumeric && wideStyle)}>
			{option !== 'filter' && (
				<Label id={labelId} htmlFor={id} className={cx(labelStyle, !isNumeric && wideLabelStyle)}>
					{label}
				</Label>
			)}
			<div className={cx(frameStyle, frameColors[theme], !valid && errorStyle)} title={complaint}>
				{complaint && <VisuallyHidden id={mistakeId}>{complaint}</VisuallyHidden>}
				{isNumeric ? (
					<input
						{...input}
						{...description}
						className={cx(numberStyle, placeholderColors[theme])}
						inputMode="numeric"
						pattern="[0-9]*"
						value={text}
						onChange={({ currentTarget }) => change(currentTarget.value)}
						onKeyDown={submitByKey}
					/>
				) : (
					<DocumentOptionEditor {...input} {...description} option={option} text={text} onChangeText={change} />
				)}
			</div>
		</div>
	);
}

/** The browser does nothing while "Find" is disabled, and the user is to hear why it is. */
function submitByKey(event: KeyboardEvent<HTMLInputElement>) {
	// During composition, as with Japanese input, Enter confirms the characters and isn't meant
	// for the form.
	if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
	// Otherwise, with the button enabled, the browser would submit as well and the query would be
	// applied twice.
	event.preventDefault();
	// Unlike submit(), this fires the submit event, on which the query bar's handler depends.
	event.currentTarget.form?.requestSubmit();
}

/** Gives what to call when the user leaves the option. */
function useEditReport(option: QueryOption, text: string) {
	const track = useConnectionTelemetry();
	// The text that counts as known: at first the one present on mount, later the last one
	// reported. Leaving an untouched field thus reports nothing.
	const reported = useRef(text);
	return () => {
		// An empty text is no edit, and neither is "{}" in a field that was empty. Starting from
		// an empty text, "{}" is skipped, "{ a: 1 }" is reported, and a "{}" after that is
		// reported too, since it now replaces something.
		if (!text || text === reported.current || (text === '{}' && !reported.current)) return;
		reported.current = text;
		track('Query Edited', { option_name: option });
	};
}
