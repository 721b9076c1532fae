/*
 * Draws a row of the kit's tabs and below it a panel of its own for the tab at `activeTabIndex`.
 * The parent owns that index: a click only reports the new one through `onTabClicked`, and the
 * panel changes once the parent passes it back in. `aria-controls` ties the active tab to this
 * panel by a generated id.
 */
import { css, cx, palette, spacing, Tab, Tabs } from '@gannet/kit/page';
import { type ReactNode, useId } from 'react';
import { useDarkMode } from '../theme/dark-mode';

interface TabNavBarProps {
	'aria-label': string;
	'data-testid'?: string;
	activeTabIndex: number;
	onTabClicked: (index: number) => void;
	/**
	 * Names have to be unique: they are the React keys, and the active tab is found by comparing
	 * them.
	 */
	tabs: readonly { name: string; title: ReactNode; content: ReactNode }[];
}

const containerStyle = css({
	display: 'flex',
	flexDirection: 'column',
	flex: '1 1 auto',
	alignItems: 'stretch',
	minHeight: 0,
	overflow: 'hidden',
});
const tabsStyle = css({
	flexShrink: 0,
	padding: `0 ${spacing[400]}px`,
	// The tabs' own panels are hidden: the content has the room below the tabs to itself, which they wouldn't give it.
	'& [role=tabpanel]': { display: 'none' },
});
const tabsColors = {
	light: css({ backgroundColor: palette.white }),
	dark: css({ backgroundColor: palette.black }),
};
/**
 * Without `minHeight: 0` a flex item doesn't shrink below its content, which then couldn't scroll
 * within the panel.
 */
const contentStyle = css({ display: 'flex', flex: '1 1 auto', minHeight: 0 });

/** Tabs over the whole width, of which only the active one's content is drawn. */
export function TabNavBar({
	'aria-label': ariaLabel,
	'data-testid': testId,
	activeTabIndex,
	onTabClicked,
	tabs,
}: TabNavBarProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// Undefined for an index outside the list; then no panel is drawn and no tab gets
	// `aria-controls`. The panel's key is the name, so a change of tab mounts the new content
	// afresh and drops the old one's state.
	const active = tabs[activeTabIndex];
	const panelId = useId();
	return (
		<div className={containerStyle}>
			<div className={cx(tabsStyle, tabsColors[theme])}>
				<Tabs
					data-testid={testId}
					aria-label={ariaLabel}
					className="test-tab-nav-bar-tabs"
					selected={activeTabIndex}
					setSelected={onTabClicked}
				>
					{tabs.map(({ name, title }) => (
						<Tab
							key={name}
							name={title}
							aria-controls={name === active?.name ? panelId : undefined}
							data-testid={`${name}-tab-button`}
							className="test-tab-nav-bar-tab"
						/>
					))}
				</Tabs>
			</div>
			{active && (
				<div
					key={active.name}
					role="tabpanel"
					id={panelId}
					aria-label={active.name}
					data-testid={`${active.name.toLowerCase().replaceAll(' ', '-')}-content`}
					className={contentStyle}
				>
					{active.content}
				</div>
			)}
		</div>
	);
}
