/*
 * Offers two ways to get a schema out and turns the choice into store actions. Whether the dialog
 * is open stands in the store, while the tick of the checkbox is local and reaches the store only
 * through a choice. Both buttons run the same function, which tells the parent before it starts
 * either way.
 */
import {
	Badge,
	Body,
	Button,
	Checkbox,
	css,
	Modal,
	ModalBody,
	ModalHeader,
	SchemaIcon,
	Subtitle,
	spacing,
} from '@gannet/gannet-components/page';
import { useState } from 'react';
import { type LegacyModalChoice, openExport, rememberChoice, shareLegacySchema } from '../state/export';
import { schemaStore } from '../state/store';

const titleStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
/**
 * The inner min() keeps a column from being wider than a container below 200px; with too little
 * room for two, the columns stand one below the other.
 */
const columnsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(auto-fit, minmax(min(100%, 200px), 1fr))',
	gap: spacing[600],
	marginBottom: spacing[600],
});
const columnStyle = css({ display: 'grid', gap: spacing[200], justifyItems: 'start', alignContent: 'start' });
const bodyStyle = css({ paddingTop: spacing[600], paddingBottom: spacing[800] });

/** Introduces the export to who asks for the older way to share a schema. */
export function LegacyShareDialog({ onDone }: { onDone: () => void }) {
	const dispatch = schemaStore.useDispatch();
	const isOpen = schemaStore.useSelector(state => state.schemaExport.isLegacyModalOpen);
	const [isRemembered, setIsRemembered] = useState(false);
	// Also serves as the modal's setOpen, whatever value that passes. Leaving this way neither
	// saves the tick nor calls onDone.
	const close = () => dispatch({ type: 'schema-service/schema-export/closeLegacyModal' });
	const choose = (choice: LegacyModalChoice) => {
		if (isRemembered) dispatch(rememberChoice(choice));
		// Runs for both choices, not just the legacy one.
		onDone();
		// The legacy way returns here, without the close action below; the other closes this
		// dialog before it opens the export.
		if (choice === 'legacy') {
			void dispatch(shareLegacySchema());
			return;
		}
		close();
		dispatch(openExport());
	};
	return (
		<Modal open={isOpen} setOpen={close} isEdited={false} data-testid="legacy-schema-modal">
			<ModalHeader
				title={
					<span className={titleStyle}>
						<SchemaIcon /> New & Improved Export Schema Experience
					</span>
				}
				subtitle={
					<>
						Try the new Export Schema to generate your collection schema in multiple formats.
						<br />
						The previous 'Share Schema' experience will not be receiving future updates moving forward.
					</>
				}
			/>
			<ModalBody className={bodyStyle}>
				<div className={columnsStyle}>
					<div className={columnStyle}>
						<Badge variant="yellow">Legacy</Badge>
						<Subtitle as="h2">Share JSON Schema</Subtitle>
						<Body>Non-standard schema format without customization capabilities.</Body>
						<Button size="small" onClick={() => choose('legacy')}>
							Continue with legacy Share
						</Button>
					</div>
					<div className={columnStyle}>
						<Badge variant="green">New</Badge>
						<Subtitle as="h2">Export JSON Schema</Subtitle>
						<Body>3 standardized schema formats designed for schema validation and analysis use cases.</Body>
						<Button size="small" variant="primary" onClick={() => choose('export')}>
							Try new Export
						</Button>
					</div>
				</div>
				<Checkbox
					label="Do not show me this message again"
					checked={isRemembered}
					onChange={({ target }) => setIsRemembered(target.checked)}
				/>
			</ModalBody>
		</Modal>
	);
}
