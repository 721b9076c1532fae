/*
 * Shows the path picker and the file selector in their variants. `Picker` keeps the chosen paths
 * in its own state and wraps the control in a provider with the dummy backend. That backend opens
 * no dialog, so here the paths change only through the remove buttons. The last entry has no
 * provider: its files come from the browser itself, and their names become the text of the button.
 */
import { useState } from 'react';
import { Button } from '../wrappers/links';
import { createDummyFileInputBackend, FileInputBackendProvider } from './file-input-backend';
import { FilePickerDialog, type FilePickerDialogProps } from './file-picker-dialog';
import { FileSelector } from './file-selector';

const backend = createDummyFileInputBackend();

function Picker({ values: initialValues, ...props }: Partial<FilePickerDialogProps>) {
	const [values, setValues] = useState(initialValues);
	// Made from the props without `values`, so it stays the same while files come and go. `{
	// disabled: true }` gives `-disabled-true-`.
	const id = JSON.stringify(props).replace(/\W+/g, '-');
	return (
		<FileInputBackendProvider createFileInputBackend={backend}>
			<FilePickerDialog label="Certificate Authority (.pem)" id={id} {...props} values={values} onChange={setValues} />
		</FileInputBackendProvider>
	);
}

export default {
	'Beside each other': () => (
		<>
			<Picker optional description="What the server's certificate is checked with" />
			<Picker link="https://veltodb.example/tls" values={['/home/ann/certificates/authority.pem']} />
			<Picker disabled values={[`/home/ann/${'a-long-name-'.repeat(12)}.pem`]} />
		</>
	),
	Small: () => <Picker variant="small" label="Import file:" values={['/home/ann/orders.json']} />,
	'Below each other': () => (
		<Picker
			variant="vertical"
			multi
			showFileOnNewLine
			values={['/home/ann/a.pem', '/home/ann/b.pem']}
			link="https://veltodb.example/tls"
			description="Learn More"
			error
			errorMessage="The files could not be read."
		/>
	),
	'Files for the page itself': () => {
		const [names, setNames] = useState('');
		return (
			<FileSelector
				aria-label="Diagram"
				multiple
				onSelect={files => setNames(files.map(file => file.name).join(', '))}
				trigger={({ onClick }) => <Button onClick={onClick}>{names || 'Import Diagram'}</Button>}
			/>
		);
	},
};
