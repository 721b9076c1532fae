import { Accordion, css, loadWhenDrawn, spacing, Tooltip } from '@gannet/gannet-components/page';
import type { TabProps } from './advanced/tab-props';
import { inSmallWindow } from './small-window';

// Most connections need no more than their string, and the code behind these includes an editor.
const AdvancedOptionsTabs = loadWhenDrawn(async () => (await import('./advanced')).AdvancedOptionsTabs);

/**
 * The section scrolls into sight when it opens, before its tabs are loaded: so it has their height from the beginning. Its
 * heading and the dialog's buttons need the rest of the window. Short tabs have that height, too, or the titles of the tabs
 * would jump from under the pointer.
 */
const contentStyle = css({
	position: 'relative',
	marginTop: spacing[200],
	minHeight: 'min(100vh - 308px, 560px)',
	[inSmallWindow]: { minHeight: 'min(100vh - 40px, 560px)' },
});
const layerStyle = css({ position: 'absolute', inset: 0, zIndex: 1, cursor: 'not-allowed' });

interface AdvancedConnectionOptionsProps extends TabProps {
	/** While the connection string can't be read, there is nothing that the tabs could change. */
	disabled: boolean;
	onToggle: (isOpen: boolean) => void;
}

export const AdvancedConnectionOptions = ({ disabled, onToggle, ...props }: AdvancedConnectionOptionsProps) => (
	<div>
		<Accordion text="Advanced Connection Options" setOpen={onToggle} data-testid="advanced-connection-options">
			<div className={contentStyle}>
				{disabled && (
					<Tooltip align="top" trigger={<div className={layerStyle} />}>
						The connection form is disabled when the connection string cannot be parsed.
					</Tooltip>
				)}
				<div inert={disabled}>
					<AdvancedOptionsTabs {...props} />
				</div>
			</div>
		</Accordion>
	</div>
);
