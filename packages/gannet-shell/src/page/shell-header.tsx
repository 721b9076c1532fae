/*
 * Draws the bar above the console and holds whether the info dialog is open, which the button sets
 * and the dialog's onClose resets.
 */
import { css, Icon, IconButton, palette, spacing } from '@gannet/gannet-components/page';
import { useState } from 'react';
import { ShellInfoModal } from './shell-info-modal';

const barStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	flex: 'none',
	padding: `${spacing[100]}px ${spacing[200]}px`,
	color: palette.gray.light1,
	fontSize: 12,
	fontWeight: 'bold',
});

export function ShellHeader({ version }: { version: string }) {
	// Local state suffices, as nothing outside the header opens the dialog; a newly mounted header
	// starts with it closed.
	const [isInfoOpen, setIsInfoOpen] = useState(false);
	return (
		<div className={barStyle}>
			<span>&gt;_VELTOSH</span>
			<IconButton aria-label="Shell Info" aria-haspopup="dialog" onClick={() => setIsInfoOpen(true)}>
				<Icon glyph="InfoWithCircle" size="small" />
			</IconButton>
			<ShellInfoModal version={version} open={isInfoOpen} onClose={() => setIsInfoOpen(false)} />
		</div>
	);
}
