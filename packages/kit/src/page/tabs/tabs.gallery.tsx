/*
 * Gallery examples of tabs: default, small and larger text share one set with an icon in a name
 * and a disabled tab, while the last one keeps its selection outside.
 */
import { useState } from 'react';
import { Badge } from '../badge/badge';
import { glyphs } from '../icon/glyphs';
import { Body } from '../typography/typography';
import { Tab, Tabs, type TabsProps } from './tabs';

/**
 * The type leaves out the selection props, so these tabs select themselves.
 */
const Example = (props: Omit<TabsProps, 'selected' | 'setSelected'>) => (
	<Tabs aria-label="Collection" inlineChildren={<Badge>New</Badge>} {...props}>
		<Tab name="Documents">
			<Body>The documents</Body>
		</Tab>
		<Tab
			name={
				<>
					<glyphs.Key role="presentation" />
					Indexes
				</>
			}
		>
			<Body>The indexes</Body>
		</Tab>
		<Tab name="Validation" disabled />
		<Tab name="Schema">
			<Body>The schema</Body>
		</Tab>
	</Tabs>
);

function SelectedByName() {
	// Holds a tab's name rather than its index, so "Second" starts out selected.
	const [selected, setSelected] = useState('Second');
	return (
		<Tabs aria-label="By name" selected={selected} setSelected={setSelected}>
			<Tab name="First">1</Tab>
			<Tab name="Second">2</Tab>
		</Tabs>
	);
}

export default {
	Tabs: () => <Example />,
	Small: () => <Example size="small" />,
	'Larger text': () => <Example baseFontSize={16} />,
	'Selected by name': SelectedByName,
};
