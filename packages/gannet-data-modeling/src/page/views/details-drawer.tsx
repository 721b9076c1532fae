/*
 * Shows the details of the selected collection or relationship, from a model built out of the
 * diagram's current edits. When a panel goes away with the focus in it, the focus is handed on, so
 * keyboard users keep their place.
 */
import { buildModelFromEdits } from '@gannet/data-model-log';
import { css, DrawerSection, spacing, useKeptFocus } from '@gannet/gannet-components/page';
import { type ReactNode, useLayoutEffect } from 'react';
import { focusCanvas } from '../canvas/diagram-canvas';
import { dataModelingStore } from '../state/store';
import { CollectionPanel } from './collection-panel';
import { RelationshipPanel } from './relationship-panel';

export const detailsId = 'data-modeling-drawer';

const panelStyle = css({ padding: spacing[400] });

/** Beside the diagram: what is selected in it. */
export function DetailsDrawer() {
	const diagram = dataModelingStore.useSelector(state => state.diagram);
	const selected = diagram?.selectedItems;
	if (!selected) return null;
	const model = buildModelFromEdits(diagram.edits.current);
	// Undefined for a selected collection, and for a relationship that the model doesn't have.
	const relationship = model.relationships.find(({ id }) => selected.type === 'relationship' && id === selected.id);
	// The key changes with the selection, so React mounts a new `Panel` and the cleanup of the old
	// one runs.
	return (
		<DrawerSection id={detailsId} title="Details" label="Details" glyph="InfoWithCircle" autoOpen>
			<Panel key={`${selected.type} ${selected.id}`}>
				{selected.type === 'collection' && <CollectionPanel namespace={selected.id} model={model} />}
				{relationship && <RelationshipPanel relationship={relationship} model={model} />}
			</Panel>
		</DrawerSection>
	);
}

const panelId = 'data-modeling-details';

/** Its buttons may bring another panel or none. The focus goes on there, or in the diagram. */
function Panel({ children }: { children: ReactNode }) {
	const keptFocus = useKeptFocus<HTMLDivElement>();
	const { ref } = keptFocus;
	// A layout effect, because its cleanup runs while the old panel is still in the document and
	// `contains` can find the focus.
	useLayoutEffect(() => {
		const panel = ref.current;
		return () => {
			if (!panel?.contains(document.activeElement)) return;
			setTimeout(() => {
				// Removing the focused element leaves the focus on the body. Anything else has
				// taken it on purpose and keeps it.
				if (document.activeElement !== document.body) return;
				const next = document.getElementById(panelId);
				if (next) next.focus();
				else focusCanvas();
			});
		};
	}, [ref]);
	return (
		<div {...keptFocus} id={panelId} className={panelStyle}>
			{children}
		</div>
	);
}
