/*
 * Draws a button for each sample question and writes the last answer below the buttons. The
 * questions reach the screen through the module state behind showConfirmation, not through props,
 * so the buttons only call functions and wait for the promises.
 */
import { Body, ConfirmationModalVariant } from '@gannet/kit/page';
import { useState } from 'react';
import { Button } from '../wrappers/links';
import { ConfirmationModalArea } from './confirmation-area';
import { showConfirmation } from './confirmations';
import { showErrorDetails, showPrompt } from './prompts';

const questions = {
	Confirmation: () => showConfirmation({ description: 'The tab has changes that would be lost.' }),
	'Dangerous, with a text to type': () =>
		showConfirmation({
			title: 'Drop Collection',
			description: 'All documents of the collection go with it.',
			buttonText: 'Drop Collection',
			variant: ConfirmationModalVariant.Danger,
			requiredInputText: 'orders',
		}),
	Prompt: () => showPrompt({ title: 'Save view', label: 'Name', defaultValue: 'recent orders' }),
	'Error details': async () =>
		showErrorDetails({
			details: { code: 121, errInfo: { failingDocumentId: 7, details: { operatorName: '$jsonSchema' } } },
			closeAction: 'close',
		}),
};

function Questions() {
	// Kept as JSON, which tells a cancelled prompt (null) from a typed text (in quotes). The error
	// details return nothing, so their click empties the line at once, while the dialog is still
	// open.
	const [answer, setAnswer] = useState('');
	return (
		<>
			{Object.entries(questions).map(([title, ask]) => (
				<Button key={title} onClick={async () => setAnswer(JSON.stringify(await ask()))}>
					{title}
				</Button>
			))}
			<Body>Last answer: {answer}</Body>
		</>
	);
}

export default {
	Questions: () => (
		<ConfirmationModalArea>
			<Questions />
		</ConfirmationModalArea>
	),
};
