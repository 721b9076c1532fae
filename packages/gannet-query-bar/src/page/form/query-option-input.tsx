import { css, Label, TextInput } from '@gannet/gannet-components/page';
import { useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useTelemetry } from '@gannet/gannet-telemetry';
import { DEFAULT_MAX_TIME_MS } from '@gannet/veltodb-query-parser';
import { useRef } from 'react';
import { useQueryBarDispatch, useQueryBarSelector } from '../context';
import type { QueryOption } from '../query-options';
import { changeField } from '../store';
import { DocumentOptionEditor } from './document-option-editor';

const definitions: Record<QueryOption, { label: string; placeholder: string; isNumeric?: true }> = {
	filter: { label: 'Filter', placeholder: "Type a query: { field: 'value' }" },
	project: { label: 'Project', placeholder: '{ field: 0 }' },
	sort: { label: 'Sort', placeholder: "{ field: -1 } or [['field', -1]]" },
	hint: { label: 'Index Hint', placeholder: '{ field: -1 }' },
	collation: { label: 'Collation', placeholder: "{ locale: 'simple' }" },
	skip: { label: 'Skip', placeholder: '0', isNumeric: true },
	limit: { label: 'Limit', placeholder: '0', isNumeric: true },
	maxTimeMS: { label: 'Max Time MS', placeholder: String(DEFAULT_MAX_TIME_MS), isNumeric: true },
};

const documentStyle = css({ display: 'flex', flex: '1 1 0', minWidth: 0, gap: 8 });
const numberStyle = css({ display: 'flex', flex: '0 1 auto', gap: 8 });
const numberInputStyle = css({ width: 100 });
const labelStyle = css({ flex: 'none', minWidth: 68, lineHeight: '28px', whiteSpace: 'nowrap' });

/** One option of the query as text. Only the filter has no visible label. */
export function QueryOptionInput({ option }: { option: QueryOption }) {
	const dispatch = useQueryBarDispatch();
	const { string: text, valid } = useQueryBarSelector(state => state.fields[option]);
	const maxTimeMSLimit = usePreference('maxTimeMS');
	const reportEdit = useEditReport(option, text);

	const { label, placeholder, isNumeric } = definitions[option];
	const id = `query-bar-option-input-${option}`;
	const labelId = `${id}-label`;
	const onChange = (text: string) => dispatch(changeField(option, text));
	if (!isNumeric) {
		return (
			<div className={documentStyle}>
				{option !== 'filter' && (
					<Label id={labelId} htmlFor={id} className={labelStyle}>
						{label}
					</Label>
				)}
				<DocumentOptionEditor
					id={id}
					{...(option === 'filter' ? { 'aria-label': label } : { 'aria-labelledby': labelId })}
					option={option}
					text={text}
					hasError={!valid}
					placeholder={placeholder}
					onChangeText={onChange}
					onBlur={reportEdit}
				/>
			</div>
		);
	}
	const isLimited = option === 'maxTimeMS' && maxTimeMSLimit && maxTimeMSLimit < DEFAULT_MAX_TIME_MS;
	return (
		<div className={numberStyle}>
			<Label id={labelId} htmlFor={id} className={labelStyle}>
				{label}
			</Label>
			<TextInput
				id={id}
				aria-labelledby={labelId}
				className={numberInputStyle}
				sizeVariant="small"
				optional
				inputMode="numeric"
				pattern="[0-9]*"
				state={valid ? 'none' : 'error'}
				placeholder={isLimited ? String(maxTimeMSLimit) : placeholder}
				value={text}
				onChange={({ currentTarget }) => onChange(currentTarget.value)}
				onBlur={reportEdit}
			/>
		</div>
	);
}

/** Gives what to call when the user leaves the option. */
function useEditReport(option: QueryOption, text: string) {
	const track = useTelemetry();
	const connection = useConnectionInfoRef();
	const reported = useRef(text);
	return () => {
		if (!text || text === reported.current || (text === '{}' && !reported.current)) return;
		reported.current = text;
		track('Query Edited', { option_name: option }, connection.current);
	};
}
