/*
 * Shows the same few actions in each form that the controls can take, and the menu button with a
 * text at two widths. The choices do nothing when clicked.
 */
import { Body, css } from '@gannet/kit/page';
import { useHoverState } from '../interaction/use-hover-state';
import { WorkspaceContainer } from '../workspace-container/workspace-container';
import type { ItemActions } from './actions';
import { DropdownMenuButton } from './dropdown-menu-button';
import { ItemActionControls, type ItemActionControlsProps } from './item-action-controls';

/**
 * Five entries, as the separator counts too when the list is cut or compared with a threshold.
 */
const actions: ItemActions = [
	{ action: 'refresh', label: 'Refresh', icon: 'Refresh' },
	{ action: 'create', label: 'Create database', icon: 'Plus', tooltip: 'A database begins with one collection.' },
	{ action: 'metrics', label: 'View metrics', icon: 'Gauge', isDisabled: true, disabledDescription: 'Not supported' },
	{ separator: true },
	{ action: 'remove', label: 'Remove', icon: 'Trash', variant: 'destructive' },
];

const rowStyle = css({ display: 'flex', alignItems: 'center', width: 260, height: 32, padding: '0 8px' });
/**
 * Below the default breakpoint of 900px, so the button in this toolbar shows only its caret.
 */
const narrowStyle = css({ width: 500, height: 60 });

const noAction = () => {};

/**
 * The given properties follow the hover state, so `isVisible` on a row keeps its controls on
 * screen without the pointer.
 */
function Row({ title, ...props }: { title: string } & Partial<ItemActionControlsProps<string>>) {
	const [hover, isHovered] = useHoverState();
	return (
		<div {...hover} className={rowStyle}>
			<Body>{title}</Body>
			<ItemActionControls isVisible={isHovered} {...props} actions={props.actions ?? actions} onAction={noAction} />
		</div>
	);
}

/**
 * With `collapseAfter` 2, Refresh and Create are buttons and the rest is in the menu. A threshold
 * of 9 is more than the five entries, so all are buttons; the default of 2 puts all five in a
 * menu, but leaves a single action as a button.
 */
export default {
	'In rows': () => (
		<>
			<Row title="Under the pointer" collapseAfter={2} iconSize="small" />
			<Row title="Buttons and a menu" collapseAfter={3} isVisible />
			<Row title="Buttons" collapseToMenuThreshold={9} isVisible />
			<Row title="Menu" isVisible iconSize="xsmall" />
			<Row title="One action" actions={actions.slice(0, 1)} isVisible />
		</>
	),
	'Menu with a text, and without it where the toolbar is narrow': () => {
		// One element drawn in two places: each gets its own open state, and only the surroundings
		// make them look different.
		const button = <DropdownMenuButton buttonText="Add data" actions={actions.slice(0, 2)} onAction={noAction} />;
		return (
			<>
				{button}
				<WorkspaceContainer className={narrowStyle} toolbar={button} />
			</>
		);
	},
};
