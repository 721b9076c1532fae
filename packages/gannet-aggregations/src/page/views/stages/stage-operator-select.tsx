/*
 * Offers the stage operators that can be used in the current surroundings and reports the one the
 * user picks. The component reads the server version, environment, namespace kind and read-only
 * preference, and hands them to `getOptions`, which filters the vocabulary and builds the option
 * elements. The choice itself is not kept here: it comes in as `value` and goes out through
 * `onChange`.
 */
import { Combobox, ComboboxOption, css } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import {
	COLLECTION,
	type Environment,
	getFilteredCompletions,
	type NamespaceKind,
	ON_PREM,
	SKYLOFT,
	STAGE_OPERATORS,
	TIME_SERIES,
	VIEW,
} from '@gannet/query-vocabulary';
import memoize from 'lodash/memoize';
import { memo } from 'react';
import { isOutputStage, isSkyloftOnlyStage } from '../../pipeline/stage-table';
import { aggregationsStore } from '../../state/store';

const selectStyle = css({ flex: '0 1 240px', minWidth: 90 });

interface StageOperatorSelectProps {
	value: string;
	disabled: boolean;
	onChange: (operator: string) => void;
}

/** Every stage that can run here. */
export const StageOperatorSelect = memo(function StageOperatorSelect({
	value,
	disabled,
	onChange,
}: StageOperatorSelectProps) {
	const { useSelector } = aggregationsStore;
	const serverVersion = useSelector(state => state.serverVersion);
	const env = useSelector(state => state.env);
	// The time series flag is tested first, so a time series that also has a `sourceName` still
	// counts as a time series. An empty `sourceName` means a collection.
	const namespace = useSelector(({ isTimeSeries, sourceName }) =>
		isTimeSeries ? TIME_SERIES : sourceName ? VIEW : COLLECTION,
	);
	const isReadOnly = usePreference('readOnly');
	return (
		<Combobox
			className={selectStyle}
			size="xsmall"
			aria-label="Select a stage operator"
			clearable={false}
			disabled={disabled}
			value={value || null}
			onChange={operator => {
				// The combobox can report an empty choice; dropping it keeps `onChange` to real
				// operators.
				if (operator) onChange(operator);
			}}
		>
			{getOptions(serverVersion, env, namespace, isReadOnly)}
		</Combobox>
	);
});

/**
 * The cache key joins the four arguments, because lodash would otherwise key on `serverVersion`
 * alone and return options made for another environment or namespace. Any new argument that
 * affects the result reaches the key through the rest parameter.
 */
const getOptions = memoize(
	(serverVersion: string, env: Environment, namespace: NamespaceKind, isReadOnly: boolean) =>
		getFilteredCompletions(
			// Stages of the cloud service are offered everywhere.
			{ serverVersion, meta: ['stage'], stage: { namespace, env: env === ON_PREM ? [ON_PREM, SKYLOFT] : env } },
			STAGE_OPERATORS,
		)
			.filter(({ value }) => !(isReadOnly && isOutputStage(value)))
			.map(({ value, description }) => (
				<ComboboxOption
					key={value}
					value={value}
					description={`${isSkyloftOnlyStage(value) ? 'Skyloft only. ' : ''}${description}`}
				/>
			)),
	(...key) => key.join(),
);
