import { css, palette, Tab, Tabs } from '@gannet/gannet-components/page';
import { type ComponentType, useState } from 'react';
import { type ConnectionFormTab, errorsByFieldTab } from '../../form-errors';
import { useConnectionFormSetting } from '../connection-form-settings';
import { AdvancedTab } from './advanced-tab';
import { AuthenticationTab } from './authentication-tab';
import { CSFLETab } from './encryption-tab';
import { GeneralTab } from './general-tab';
import { ProxyAndSshTab } from './proxy-tab';
import type { TabProps } from './tab-props';
import { TLSTab } from './tls-tab';

const tabs: { name: string; id: ConnectionFormTab | 'advanced'; Content: ComponentType<TabProps> }[] = [
	{ name: 'General', id: 'general', Content: GeneralTab },
	{ name: 'Authentication', id: 'authentication', Content: AuthenticationTab },
	{ name: 'TLS/SSL', id: 'tls', Content: TLSTab },
	{ name: 'Proxy/SSH', id: 'proxy', Content: ProxyAndSshTab },
	{ name: 'In-Use Encryption', id: 'csfle', Content: CSFLETab },
	{ name: 'Advanced', id: 'advanced', Content: AdvancedTab },
];

/** No title is ever cut off. */
const stripStyle = css({ '& [role="tablist"]': { flexWrap: 'wrap', overflow: 'visible' } });
const dotStyle = css({
	display: 'inline-block',
	width: 8,
	height: 8,
	marginLeft: 8,
	borderRadius: '50%',
	backgroundColor: palette.red.base,
});

export function AdvancedOptionsTabs(props: TabProps) {
	const showCSFLE = useConnectionFormSetting('showCSFLE');
	const [selected, setSelected] = useState(0);
	return (
		<Tabs
			aria-label="Advanced Options Tabs"
			size="small"
			className={stripStyle}
			selected={selected}
			setSelected={setSelected}
		>
			{tabs
				.filter(({ id }) => id !== 'csfle' || showCSFLE)
				.map(({ name, id, Content }) => {
					const { length } = errorsByFieldTab(props.errors, id as ConnectionFormTab);
					const errors = length > 0 && ` (${length} error${length > 1 ? 's' : ''})`;
					return (
						<Tab
							key={id}
							name={
								<>
									{name}
									{errors && <span className={dotStyle} />}
								</>
							}
							aria-label={`${name}${errors || ''}`}
							data-testid={`connection-${id}-tab`}
							data-has-error={length > 0}
						>
							<Content {...props} />
						</Tab>
					);
				})}
		</Tabs>
	);
}
