/*
 * Shows twenty lines in a frame of 200 pixels, too low for them, and scrolls them down by 30 as
 * soon as the element is there, so that the shadow below the toolbar can be seen.
 */
import { Body } from '@gannet/kit/page';
import { Link } from '../wrappers/links';
import { WorkspaceContainer } from './workspace-container';

const lines = Array.from({ length: 20 }, (_, index) => `Line ${index + 1}`);

export default {
	'Scrolls below its toolbar': () => (
		<div style={{ height: 200 }}>
			<WorkspaceContainer
				toolbar={<Body style={{ padding: 12 }}>Toolbar</Body>}
				scrollableContainerRef={scroller => scroller?.scrollTo({ top: 30 })}
			>
				{lines.map(line => (
					<Body key={line} style={{ padding: '4px 12px' }}>
						<Link href={`#${line}`}>{line}</Link>
					</Body>
				))}
			</WorkspaceContainer>
		</div>
	),
};
