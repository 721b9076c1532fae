import { Accordion, css, loadWhenDrawn, spacing, Tooltip } from '@gannet/gannet-components/page';
import type { TabProps } from './advanced/tab-props';

// Most connections need no more than their string, and the code behind these includes an editor.
const AdvancedOptionsTabs = loadWhenDrawn(async () => (await import('./advanced')).AdvancedOptionsTabs);

const contentStyle = css({ position: 'relative', marginTop: spacing[200] });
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
