import { Button } from '../wrappers/links';
import { GuideCue } from './guide-cue';

export default {
	'Shows until somebody has read it': () => (
		<div style={{ padding: '160px 80px 0' }}>
			<GuideCue
				cueId="gallery"
				title="Introducing favourites"
				description="Queries that you need again can be kept."
				trigger={({ ref }) => <Button ref={ref}>Favourites</Button>}
			/>
		</div>
	),
};
