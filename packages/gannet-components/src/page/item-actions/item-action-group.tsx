/*
 * Draws actions side by side as icon buttons, with separators between groups. One click handler
 * serves the whole row and learns from the clicked element's "data-action" which action is meant.
 * An action may bring its own component or a tooltip, and `GroupAction` sorts out these cases.
 */
import { css, cx, MenuSeparator, spacing, Tooltip } from '@gannet/kit/page';
import { ActionButton } from './action-button';
import {
	type ActionLooks,
	actionClickHandler,
	actionTestId,
	type ExpandedActionProps,
	type ItemAction,
	type ItemActions,
	isSeparator,
} from './actions';

export interface ItemActionGroupProps<Action extends string> extends ActionLooks {
	/**
	 * The `action` of an entry is also its React key, so no two entries of a list may share one.
	 */
	actions: ItemActions<Action>;
	onAction: (action: Action) => void;
	isVisible?: boolean;
	/**
	 * Handed on only to components given as `expandedAs`; a standard button opens nothing that
	 * would have to stay.
	 */
	setHidable?: (isHidable: boolean) => void;
	className?: string;
	'data-testid'?: string;
}

const tooltipTriggerStyle = css({ display: 'inherit' });

function GroupAction({
	record: { expandedAs: Expanded, tooltip, tooltipProps, ...record },
	setHidable,
	...button
}: Pick<ExpandedActionProps, 'onClick' | 'setHidable' | 'data-testid' | keyof ActionLooks> & { record: ItemAction }) {
	const { action, label, icon, isDisabled } = record;
	// A component of the action's own gets the handler and the record but no "data-action"
	// attribute: it must set that on its clickable elements, or the handler throws. The standard
	// button drops its title when there is a tooltip, so that two hints don't appear at once.
	const element = Expanded ? (
		<Expanded {...record} {...button} setHidable={setHidable} />
	) : (
		<ActionButton
			{...button}
			icon={icon}
			label={label}
			title={tooltip ? undefined : label}
			disabled={isDisabled}
			data-action={action}
		/>
	);
	if (!tooltip) return element;
	return (
		<Tooltip {...tooltipProps} trigger={<div className={tooltipTriggerStyle}>{element}</div>}>
			{tooltip}
		</Tooltip>
	);
}

/**
 * The automatic left margin pushes the row to the far end of a flex parent.
 */
export const actionRowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], marginLeft: 'auto' });

/** A row of icon buttons. */
export function ItemActionGroup<Action extends string>({
	actions,
	onAction,
	isVisible = true,
	className,
	'data-testid': testId,
	...others
}: ItemActionGroupProps<Action>) {
	if (!isVisible || actions.length === 0) return null;
	const onClick = actionClickHandler(onAction);
	return (
		<div className={cx(actionRowStyle, className)} data-testid={testId}>
			{actions.map((entry, index) =>
				isSeparator(entry) ? (
					<MenuSeparator key={String(index)} />
				) : (
					<GroupAction
						{...others}
						key={entry.action}
						record={entry}
						onClick={onClick}
						data-testid={actionTestId(testId, entry.action)}
					/>
				),
			)}
		</div>
	);
}
