/*
 * Checks in a browser how a form field and its input wrapper work together. One helper renders a
 * field with a button after the input and returns the input along with a lookup from its id
 * references to the texts they name. The tests use this to check the accessible naming, the
 * disabled behaviour and the optional note.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { FormField, type FormFieldProps } from './form-field';
import { FormFieldInputWrapper } from './form-field-input-wrapper';

const draw = async (props: FormFieldProps) => {
	const { container } = await render(
		<FormField {...props}>
			<FormFieldInputWrapper
				contentEnd={
					<IconButton aria-label="Clear">
						<Icon glyph="X" />
					</IconButton>
				}
			>
				<input />
			</FormFieldInputWrapper>
		</FormField>,
	);
	const input = container.querySelector('input') as HTMLInputElement;
	// An empty attribute splits into one empty string, which is kept as it is; hence [''] for a
	// field with neither description nor feedback. An id without an element would give undefined.
	const texts = (attribute: string) =>
		input
			.getAttribute(attribute)
			?.split(' ')
			.map(id => id && document.getElementById(id)?.textContent);
	return { container, input, texts };
};

// A label beats aria-label, so the name is null in those rows. In the last row aria-invalid is
// given and wins over the valid state.
test.each<[FormFieldProps, { name?: string | null; describedBy: (string | undefined)[]; invalid: string }]>([
	[{ 'aria-label': 'Name' }, { name: 'Name', describedBy: [''], invalid: 'false' }],
	[
		{ label: 'Label', 'aria-label': 'Name', description: 'More' },
		{ name: null, describedBy: ['More'], invalid: 'false' },
	],
	[
		{ label: 'Label', state: 'error', errorMessage: 'Bad' },
		{ name: null, describedBy: ['Bad'], invalid: 'true' },
	],
	[
		{ label: 'Label', description: 'More', state: 'valid', successMessage: 'Good', 'aria-invalid': true },
		{ name: null, describedBy: ['More', 'Good'], invalid: 'true' },
	],
])('the input of %o refers to the texts around it', async (props, { name, describedBy, invalid }) => {
	const { input, texts } = await draw(props);
	expect([input.ariaLabel, texts('aria-describedby'), input.ariaInvalid]).toEqual([name, describedBy, invalid]);
	if (props.label) expect([texts('aria-labelledby'), input.labels?.[0]?.textContent]).toEqual([['Label'], 'Label']);
});

test('a disabled field can be focused and read, not changed', async () => {
	const { container, input } = await draw({
		label: 'Label',
		id: 'own',
		disabled: true,
		optional: true,
		state: 'error',
	});
	input.focus();
	expect(document.activeElement).toBe(input);
	expect([input.id, input.disabled, input.readOnly, input.ariaDisabled]).toEqual(['own', false, true, 'true']);
	expect(container.querySelector('button')?.ariaDisabled).toBe('true');
	// Neither the error message nor the optional note is shown while the field is disabled.
	expect(container.textContent).toBe('Label');
});

test('says that it is optional as long as it has nothing else to say', async () => {
	expect((await draw({ label: 'Label', optional: true })).container.textContent).toBe('LabelOptional');
	expect((await draw({ label: 'Label', optional: true, state: 'valid' })).container.textContent).toBe('LabelSuccess');
});
