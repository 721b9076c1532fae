/*
 * Puts the whole tab together: clock bar, messages, charts and lists. The page turns the services
 * from ServicesContext into one set of stores and actions, shares it through PerformanceContext
 * and polls as long as it is mounted. The parts below take what they need from that context and
 * subscribe to single stores, so an answer doesn't have to pass through the page. Pausing and
 * other wishes of the user go back as actions.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import {
	Banner,
	Button,
	css,
	cx,
	ErrorSummary,
	getScrollbarStyles,
	Icon,
	PalisadeProvider,
	palette,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useContext, useEffect, useState } from 'react';
import { createPerformance, type PerformanceServices } from '../core/performance';
import type { PolledCommand } from '../core/performance-actions';
import { startPolls } from '../core/polls';
import { formatTime } from './format-time';
import { PerformanceContext, ServicesContext, usePerformance } from './performance-context';
import { PerformanceListsView } from './performance-lists';
import { ChartComponent } from './real-time-line-chart';

const { black, gray, white } = palette;

const pageStyle = css({ display: 'flex', flexDirection: 'column', height: '100%' });
/**
 * With minHeight 0 the body can be lower than its content and scrolls by itself, so the clock bar
 * stays in view.
 */
const bodyStyle = css({
	display: 'flex',
	flexDirection: 'column',
	flex: 1,
	gap: spacing[400],
	minHeight: 0,
	padding: spacing[400],
	overflow: 'auto',
	color: gray.light2,
	backgroundColor: black,
});
/**
 * Puts the lists below the charts when the window is too narrow for both.
 */
const sectionsStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[800] });
const chartsStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[400] });

/** Shows what the server does, for as long as the user looks at it. */
export function PerformancePage() {
	// The context is null outside of the plugin's provider; the cast relies on the page being
	// rendered inside it.
	const services = useContext(ServicesContext) as PerformanceServices;
	// The initializer runs on mounting, not on later renders, which would otherwise start with
	// empty charts again.
	const [performance] = useState(() => createPerformance(services));
	const { performanceActions, chartStores } = performance;
	// What startPolls returns serves as the clean-up, run when the page goes.
	useEffect(() => startPolls(performanceActions), [performanceActions]);
	useTrackOnChange(track => track('Screen', { name: 'performance' }), []);
	return (
		<PerformanceContext value={performance}>
			<div className={pageStyle}>
				<ClockBar />
				<PalisadeProvider darkMode>
					<div className={cx(bodyStyle, getScrollbarStyles(true))}>
						<Banners />
						<Errors />
						<div className={sectionsStyle}>
							<section aria-label="Charts" className={cx('serverstats', chartsStyle)}>
								{Object.entries(chartStores).map(([name, store]) => (
									<ChartComponent key={name} store={store} />
								))}
							</section>
							<PerformanceListsView />
						</div>
					</div>
				</PalisadeProvider>
			</div>
		</PerformanceContext>
	);
}

const barStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[400], padding: spacing[400] });
/**
 * Only the bar follows the theme of the app; the body below it is dark in both.
 */
const barColors = {
	light: css({ color: gray.dark2, backgroundColor: white }),
	dark: css({ color: white, backgroundColor: black, borderBottom: `1px solid ${gray.dark2}` }),
};
/**
 * Digits of equal width keep the clock from trembling as the seconds change.
 */
const timeStyle = css({ fontSize: 16, fontVariantNumeric: 'tabular-nums' });

function ClockBar() {
	const { performanceActions, serverStatsStore, hoverStore } = usePerformance();
	const { isPaused } = useStoreState(serverStatsStore);
	const { time } = useStoreState(hoverStore);
	const theme = useDarkMode() ? 'dark' : 'light';
	const track = useConnectionTelemetry();
	// Tracks before acting and names what the click will do: while paused, it reports "Resumed".
	// The action only says "switch"; ServerStatsStore flips isPaused, and the button follows from
	// there.
	const toggle = () => {
		track(isPaused ? 'Performance Resumed' : 'Performance Paused', {});
		performanceActions.pause();
	};
	return (
		<div className={cx(barStyle, barColors[theme])}>
			<Button
				variant={isPaused ? 'primary' : 'default'}
				leftGlyph={<Icon glyph={isPaused ? 'Play' : 'Pause'} />}
				onClick={toggle}
			>
				{isPaused ? 'Play' : 'Pause'}
			</Button>
			<div className={timeStyle} data-testid="server-stats-time">
				{time ? formatTime(time) : '00:00:00'}
			</div>
		</div>
	);
}

function Banners() {
	const { isVeltos, topStore } = usePerformance();
	// TopStore sets this when it meets a collection with an empty entry and doesn't take it back
	// after a complete answer, so the banner stays.
	const { topUnableToRetrieveSomeCollections } = useStoreState(topStore.completeness);
	return (
		<>
			{isVeltos && (
				<Banner variant="warning">Top command is not available for veltos, some charts may not show any data.</Banner>
			)}
			{topUnableToRetrieveSomeCollections && (
				<Banner variant="warning">
					Top command is unable to retrieve information about certain collections, resulting in incomplete data being
					displayed on the charts.
				</Banner>
			)}
		</>
	);
}

function Errors() {
	const failures = useStoreState(usePerformance().performanceErrorStore);
	// A null error becomes an empty array, which flatMap drops: with top failed and currentOp
	// null, one message remains. The cast is needed because Object.entries gives the keys as plain
	// strings.
	const errors = (Object.entries(failures) as [PolledCommand, Error | null][]).flatMap(([op, error]) =>
		error ? `Command "${op}" returned error "${error.message}"` : [],
	);
	// Without errors this is false, for which React draws nothing.
	return errors.length > 0 && <ErrorSummary errors={errors} />;
}
