/*
 * Shows the form field in a two-column grid, once through its states and once through its sizes,
 * with one shared example that puts a native input, and on request a button, inside the field.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { FormField, type FormFieldProps } from './form-field';
import { FormFieldState } from './form-field-context';
import { FormFieldInputWrapper } from './form-field-input-wrapper';

const grid = css({ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 16 });

/**
 * hasButton is taken out here so that it does not travel with the other props into the field and
 * its div.
 */
const Example = ({ hasButton, ...props }: FormFieldProps & { hasButton?: boolean }) => (
	<FormField label="Name" description="As it will be shown" {...props}>
		<FormFieldInputWrapper
			contentEnd={
				hasButton ? (
					<IconButton aria-label="Clear">
						<Icon glyph="X" />
					</IconButton>
				) : undefined
			}
		>
			<input placeholder="Placeholder" />
		</FormFieldInputWrapper>
	</FormField>
);

export default {
	states: () => (
		<div className={grid}>
			{Object.values(FormFieldState).map(state => (
				<Example key={state} state={state} optional />
			))}
			<Example disabled optional hasButton />
		</div>
	),
	// The base font size is set on the default size, the only one whose text follows it.
	sizes: () => (
		<div className={grid}>
			<Example size="xsmall" />
			<Example size="small" hasButton />
			<Example size="default" baseFontSize={16} hasButton />
			<Example size="large" hasButton />
		</div>
	),
};
