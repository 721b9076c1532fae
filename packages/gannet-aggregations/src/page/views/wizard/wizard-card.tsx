/*
 * Shows the card around a wizard form, from its drag header to the Cancel and Apply buttons. The
 * form picked by the use case gets the fields known at the card's position and reports a result
 * after each change; the card keeps the last body and the current error in tab state under its id.
 * Apply hands that body to applyWizard and is enabled only with a body and no error.
 */
import { Badge, Button, css, KeylineCard, Link, spacing, WarningSummary } from '@gannet/gannet-components/page';
import { useNamespaceFields } from '@gannet/gannet-field-store/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { type ComponentType, useMemo, useRef } from 'react';
import { parseShellLiteral } from '../../pipeline/source';
import { getStageDocsLink } from '../../pipeline/stage-docs';
import { isSkyloftOnlyStage } from '../../pipeline/stage-table';
import { isStageItem, type ListPosition, type WizardItem } from '../../state/cards';
import { aggregationsStore } from '../../state/store';
import { applyWizard, removeWizard } from '../../state/wizard';
import type { FormResult } from '../../wizard/bodies';
import { getFieldsOfDocuments, type WizardField } from '../../wizard/fields';
import type { UseCaseId } from '../../wizard/use-cases';
import { DragHandle, getDragListeners, type Sortable } from '../stages/dragging';
import { GroupWithStatisticsForm, GroupWithSubsetForm } from './accumulator-forms';
import { BasicGroupForm, ProjectForm, SortForm } from './field-forms';
import { LookupForm } from './lookup-form';
import { MatchForm } from './match-form';
import { TextSearchForm } from './text-search-form';
import { CardId, type FormProps } from './use-form-state';

const { useDispatch, useSelector } = aggregationsStore;

/**
 * The Record type demands a form for each id in useCases, so a new use case without one fails the
 * type check.
 */
const forms: Record<UseCaseId, ComponentType<FormProps>> = {
	match: MatchForm,
	'basic-group': BasicGroupForm,
	'group-with-statistics': GroupWithStatisticsForm,
	'group-with-subset': GroupWithSubsetForm,
	project: ProjectForm,
	sort: SortForm,
	lookup: LookupForm,
	'text-search': TextSearchForm,
};

/**
 * The whole header carries the drag listeners, hence the grab cursor here and not just on the
 * handle.
 */
const headerStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	gap: spacing[200],
	padding: spacing[300],
	cursor: 'grab',
});
const formStyle = css({ display: 'grid', gap: spacing[300], padding: `0 ${spacing[300]}px` });
const footerStyle = css({
	display: 'flex',
	justifyContent: 'flex-end',
	alignItems: 'center',
	gap: spacing[200],
	padding: spacing[300],
});

interface WizardCardProps {
	card: WizardItem;
	position: ListPosition;
	sortable: Sortable;
}

/** A form that helps to write a stage. It takes no part in the pipeline before the user applies it. */
export function WizardCard({ card: { id, useCase }, position, sortable }: WizardCardProps) {
	const dispatch = useDispatch();
	// With an empty body Apply is disabled and no warning shows, so an untouched form doesn't
	// complain.
	const [{ body, error }, setResult] = useTabState(`wizard result ${id}`, { body: '', error: '' });
	// What has the focus while the card first renders. Later renders pass a new element, but
	// useRef keeps the first.
	const opener = useRef(document.activeElement as HTMLElement | null);
	const Form = forms[useCase.id];
	const change = (result: FormResult) => {
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-wizard/WizardEdited', id });
		// A result without a body keeps the former one and only replaces the error. So a form that
		// was never complete stays quiet, as its body is still empty, while one that was complete
		// and lost a value shows the warning. A body without an error of its own is still parsed
		// by findError.
		setResult(current =>
			result.body === undefined
				? { body: current.body, error: result.error }
				: { body: result.body, error: result.error ?? findError(result.body) },
		);
	};
	return (
		<KeylineCard data-testid="wizard-card">
			<div {...getDragListeners(sortable)} className={headerStyle}>
				<DragHandle sortable={sortable}>{useCase.title}</DragHandle>
				<Link href={getStageDocsLink(useCase.stageOperator)} target="_blank">
					{useCase.stageOperator}
				</Link>
				{isSkyloftOnlyStage(useCase.stageOperator) && <Badge>Skyloft only</Badge>}
			</div>
			<div className={formStyle} data-wizard-form>
				<CardId value={id}>
					<Form fields={useFields(position)} onChange={change} />
				</CardId>
			</div>
			<div className={footerStyle}>
				{body && error && <WarningSummary warnings={error} />}
				<Button
					size="small"
					onClick={() => {
						// The focused button vanishes with the card, so the focus goes back to
						// where it was before.
						dispatch(removeWizard(id));
						opener.current?.focus();
					}}
				>
					Cancel
				</Button>
				<Button
					size="small"
					variant="primary"
					disabled={!body || error !== ''}
					onClick={() => dispatch(applyWizard(id, body))}
				>
					Apply
				</Button>
			</div>
		</KeylineCard>
	);
}

/**
 * Gives an empty string when the body parses, which is what enables Apply.
 */
function findError(body: string): string {
	try {
		parseShellLiteral(body);
		return '';
	} catch (error) {
		return (error as Error).message;
	}
}

/** What the documents have that reach this place, or else those of the collection. */
function useFields(position: ListPosition): WizardField[] {
	const autoPreview = useSelector(state => state.options.autoPreview);
	// Looks backwards from the card for the nearest enabled stage, passing over other wizard
	// cards. Null means that no such stage stands before it.
	const docs = useSelector(({ cards }) => {
		const before = cards.slice(0, position).findLast(card => isStageItem(card) && !card.disabled);
		return isStageItem(before) ? before.previewDocs : null;
	});
	const known = useNamespaceFields(useSelector(state => state.namespace));
	// Missing or empty previews fall back to the collection's fields. There a type may be one name
	// or a list, of which the first counts, and 'Document' is renamed 'Object'.
	return useMemo(() => {
		if (autoPreview && docs?.length) return getFieldsOfDocuments(docs.map(doc => doc.generateObject()));
		return Array.from(known, ([name, { type }]) => {
			const [first] = [type].flat();
			return { name, type: first === 'Document' ? 'Object' : first };
		});
	}, [autoPreview, docs, known]);
}
