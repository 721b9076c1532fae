import { Code, Language } from '@gannet/kit/page';
import { FormFieldContainer } from '../form-blocks/form-field-container';
import { describeDialog, protectWork } from '../work/work';
import { TextInput } from '../wrappers/text-input';
import { type ConfirmationRequest, confirmClosingDialog, showConfirmation } from './confirmations';

const promptFormId = 'prompt-form';

/** Asks for a text; null means that the user cancelled. */
export async function showPrompt({
	label,
	defaultValue = '',
	description,
	confirmButtonProps,
	...request
}: ConfirmationRequest & { label: string; defaultValue?: string }): Promise<string | null> {
	let answer = defaultValue;
	let isClosed = false;
	const ask = () => {
		isClosed = false;
		return showConfirmation({
			...request,
			shouldClose: () => (isClosed = true),
			// The button is the form's, so that Enter in the field clicks it, too.
			confirmButtonProps: { type: 'submit', form: promptFormId, ...confirmButtonProps },
			description: (
				<>
					{description && <div>{description}</div>}
					<form id={promptFormId} noValidate onSubmit={event => event.preventDefault()}>
						<FormFieldContainer>
							<TextInput
								label={label}
								defaultValue={answer}
								onChange={event => {
									answer = event.currentTarget.value;
								}}
							/>
						</FormFieldContainer>
					</form>
				</>
			),
		});
	};
	const release = protectWork(() => answer !== defaultValue && describeDialog(String(request.title ?? label)));
	try {
		while (!(await ask())) {
			// Escape is asked about: it may have been meant for something else. Cancel says what it does.
			if (!isClosed || answer === defaultValue || (await confirmClosingDialog())) return null;
		}
		return answer;
	} finally {
		release();
	}
}

/** Shows all that is known of an error. */
export function showErrorDetails({ details, closeAction }: { details: unknown; closeAction: string }): void {
	void showConfirmation({
		title: 'Error details',
		description: (
			<Code language={Language.Json} id="error-details-json" data-testid="error-details-json">
				{JSON.stringify(details, null, 2)}
			</Code>
		),
		hideCancelButton: true,
		buttonText: closeAction.replace(/(?<!\S)\S/g, letter => letter.toUpperCase()),
		// The first focus goes to this button: it would open the tooltip of the Copy button.
		confirmButtonProps: { autoFocus: true },
	});
}
