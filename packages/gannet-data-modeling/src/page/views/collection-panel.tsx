/*
 * Shows the relationships that a collection takes part in, with buttons to edit, delete or add
 * one. The list is derived from the model passed in, and the buttons only dispatch thunks, so a
 * change becomes visible when the parent passes a new model.
 */
import type { DiagramModel, RelationshipEnd } from '@gannet/data-model-log';
import { Button, css, Icon, Subtitle, spacing } from '@gannet/gannet-components/page';
import { createRelationship, deleteRelationship, selectRelationship } from '../state/diagram';
import { dataModelingStore } from '../state/store';

const headingStyle = css({ margin: 0, overflowWrap: 'anywhere' });
const listStyle = css({ display: 'grid', gap: spacing[200], margin: `${spacing[400]}px 0`, padding: 0 });
const entryStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
/**
 * `minWidth: 0` lets long paths shrink and wrap, and the automatic margin pushes the buttons to
 * the far side.
 */
const textStyle = css({ minWidth: 0, marginRight: 'auto', overflowWrap: 'anywhere' });

/**
 * `['address', 'city']` becomes `address.city`. An end without fields gives an empty string.
 */
const showPath = ({ fields }: RelationshipEnd) => fields?.join('.') ?? '';

/** The relationships of a collection. */
export function CollectionPanel({ namespace, model }: { namespace: string; model: DiagramModel }) {
	const dispatch = dataModelingStore.useDispatch();
	// Either end may match. A relationship of the collection with itself is still listed once.
	const relationships = model.relationships.filter(({ relationship }) =>
		relationship.some(({ ns }) => ns === namespace),
	);
	// The buttons have the same labels in every entry, so `aria-describedby` points to the paths
	// that tell them apart.
	return (
		<>
			<Subtitle as="h3" className={headingStyle}>
				{namespace}
			</Subtitle>
			{relationships.length > 0 && (
				<ul className={listStyle}>
					{relationships.map(({ id, relationship: [local, foreign] }) => (
						<li key={id} className={entryStyle}>
							<span id={`relationship-${id}`} className={textStyle}>
								{showPath(local)}&nbsp;-&gt;&nbsp;{showPath(foreign)}
							</span>
							<Button
								size="xsmall"
								aria-describedby={`relationship-${id}`}
								onClick={() => dispatch(selectRelationship(id))}
							>
								Edit
							</Button>
							<Button
								size="xsmall"
								aria-describedby={`relationship-${id}`}
								onClick={() => dispatch(deleteRelationship(id))}
							>
								Delete
							</Button>
						</li>
					))}
				</ul>
			)}
			<Button
				size="small"
				leftGlyph={<Icon glyph="Plus" />}
				className={css({ marginTop: relationships.length ? 0 : spacing[400] })}
				onClick={() => dispatch(createRelationship(namespace))}
			>
				Add relationship manually
			</Button>
		</>
	);
}
