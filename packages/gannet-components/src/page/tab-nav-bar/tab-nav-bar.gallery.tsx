/*
 * Keeps the index of the active tab in state and hands its setter over as `onTabClicked`, because
 * TabNavBar holds no selection of its own.
 */
import { Body } from '@gannet/kit/page';
import { useState } from 'react';
import { TabNavBar } from './tab-nav-bar';

export default {
	'Tabs of a collection': () => {
		const [active, setActive] = useState(0);
		return (
			<TabNavBar
				aria-label="Collection"
				activeTabIndex={active}
				onTabClicked={setActive}
				tabs={['Documents', 'Aggregations', 'Indexes'].map(name => ({
					name,
					title: name,
					content: <Body style={{ padding: 16 }}>{name} of the collection</Body>,
				}))}
			/>
		);
	},
};
