/*
 * Shows one stored document that passes the validation rules beside one that fails them. Until a
 * search has begun, an invitation takes their place, and its button dispatches
 * `fetchSampleDocuments`. From then on the store holds a state, a document and an error for each
 * half, and `Preview` turns these three into a card, so the halves can differ in what they show.
 */
import type { Document } from '@gannet/bson';
import {
	Body,
	Button,
	css,
	DocumentIcon,
	Icon,
	KeylineCard,
	palette,
	Subtitle,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { DocumentView } from '@gannet/gannet-crud/views';
import { type DocumentState, fetchSampleDocuments } from '../state/sample-documents';
import { validationStore } from '../state/store';

const { green, red } = palette;

const invitationStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	gap: spacing[400],
	padding: spacing[400],
});
const textStyle = css({ flex: '1 1 300px' });
/**
 * A column is at least 300px wide, or as wide as the container where that is narrower: in 250px
 * the minimum is 250px, so nothing sticks out. Two columns fit side by side from 600px plus the
 * gap on.
 */
const columnsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(auto-fit, minmax(min(100%, 300px), 1fr))',
	gap: spacing[400],
});
const headingStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], marginBottom: spacing[200] });
const previewStyle = css({ height: 192, overflow: 'auto' });
const emptyStyle = css({ display: 'grid', placeItems: 'center', height: 192, overflow: 'auto' });
const failureStyle = css({ display: 'grid', justifyItems: 'center', gap: spacing[200], overflowWrap: 'anywhere' });

/** What the rules in the editor mean for documents that are there already. */
export function SampleDocuments() {
	const dispatch = validationStore.useDispatch();
	const samples = validationStore.useSelector(state => state.sampleDocuments);
	const isDark = useDarkMode();
	// The passing half speaks for both: once it has left `initial`, the two columns replace the
	// invitation, whatever the state of the failing half.
	if (samples.validDocumentState === 'initial') {
		return (
			<KeylineCard className={invitationStyle}>
				<DocumentIcon />
				<div className={textStyle}>
					<Subtitle as="h2">Preview sample documents</Subtitle>
					<Body>This section displays one document that passed validation and one that failed validation.</Body>
				</div>
				<Button size="small" data-testid="load-sample-documents" onClick={() => dispatch(fetchSampleDocuments())}>
					Preview documents
				</Button>
			</KeylineCard>
		);
	}
	return (
		<div className={columnsStyle}>
			<div data-testid="matching-documents">
				<Body weight="medium" className={headingStyle}>
					<Icon glyph="Checkmark" role="presentation" fill={isDark ? green.base : green.dark1} />
					Passed validation
				</Body>
				<Preview
					state={samples.validDocumentState}
					document={samples.validDocument}
					error={samples.validDocumentError}
				/>
			</div>
			<div data-testid="notmatching-documents">
				<Body weight="medium" className={headingStyle}>
					<Icon glyph="X" role="presentation" fill={isDark ? red.light1 : red.base} />
					Failed validation
				</Body>
				<Preview
					state={samples.invalidDocumentState}
					document={samples.invalidDocument}
					error={samples.invalidDocumentError}
				/>
			</div>
		</div>
	);
}

interface PreviewProps {
	state: DocumentState;
	document?: Document;
	error?: Error;
}

function Preview({ state, document, error }: PreviewProps) {
	const dispatch = validationStore.useDispatch();
	// The document is looked at before the state, so one that the store still holds stays visible
	// during a new search.
	if (document) {
		return (
			<KeylineCard className={previewStyle} data-testid="document-preview">
				<DocumentView doc={document} editable={false} />
			</KeylineCard>
		);
	}
	// This card is as high as the one with a document, which keeps the layout still when a result
	// arrives. The retry names no half: it dispatches the same search as the first button.
	return (
		<KeylineCard className={emptyStyle} data-testid="load-sample-no-preview">
			{state === 'loading' && <span role="status">Searching…</span>}
			{state === 'error' && (
				<div className={failureStyle}>
					It isn't known whether there is one: {error?.message}
					<Button size="xsmall" onClick={() => dispatch(fetchSampleDocuments())}>
						Try again
					</Button>
				</div>
			)}
			{state === 'success' && 'No Preview Documents'}
		</KeylineCard>
	);
}
