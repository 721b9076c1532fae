/*
 * Renders the connect action of a sidebar item as a plain button or, if the preference allows new
 * windows, as a split button with a menu.
 */
import { Button, type ExpandedActionProps, Icon, MenuItem, SplitButton } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';

/** Opens a connection, here or in a window of its own. */
export function ConnectButton({ action, label, onClick, setHidable, tabIndex }: ExpandedActionProps) {
	const enableConnectInNewWindow = usePreference('enableConnectInNewWindow');
	// Shared by both forms. The menu items call the same onClick as the button, so data-action is
	// what tells a new window from the current one.
	const button = { size: 'xsmall', tabIndex, onClick, 'data-action': action, children: label } as const;
	if (!enableConnectInNewWindow) return <Button {...button} />;
	return (
		<SplitButton
			{...button}
			triggerAriaLabel="see more connection options"
			onTriggerClick={event => event.stopPropagation()}
			setOpen={isOpen => setHidable?.(!isOpen)}
			menuItems={[
				<MenuItem key="here" data-action={action} glyph={<Icon glyph="Connect" />} onClick={onClick}>
					{label}
				</MenuItem>,
				<MenuItem
					key="elsewhere"
					data-action="connection-connect-in-new-window"
					glyph={<Icon glyph="OpenNewTab" />}
					onClick={onClick}
				>
					In New Window
				</MenuItem>,
			]}
		/>
	);
}
