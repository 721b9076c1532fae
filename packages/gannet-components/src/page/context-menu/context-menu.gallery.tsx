/*
 * Nests two areas with items of their own, around a text field, to show how groups add up. A right
 * click in the field lists the field's clipboard items first, then the tab's items, then the two
 * groups of the list.
 */
import { Body, css, TextInput } from '@gannet/kit/page';
import { ContextMenuProvider, useContextMenuGroups, useContextMenuItems } from './context-menu';

const areaStyle = css({ padding: 16, border: '1px dashed' });

function Areas() {
	const list = useContextMenuGroups(() => [[{ label: 'Close all tabs' }], [{ label: 'New tab' }]], []);
	const tab = useContextMenuItems(() => [{ label: 'Close tab' }, { label: 'Duplicate tab' }], []);
	return (
		<div ref={list} className={areaStyle}>
			<Body>Right-click here</Body>
			<div ref={tab} className={areaStyle}>
				<Body>or in here</Body>
				<TextInput aria-label="Field" defaultValue="or in a field" />
			</div>
		</div>
	);
}

export default {
	'Groups of the elements around the pointer': () => (
		<ContextMenuProvider>
			<Areas />
		</ContextMenuProvider>
	),
};
