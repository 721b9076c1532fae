/*
 * Gallery examples of a single cue and of a group with two steps. The groups are registered while
 * the module loads, before a cue can be added: the manager throws for an unknown group and shows a
 * group only once its registered number of cues is there.
 */
import { Theme, useDarkMode } from '../theme/dark-mode';
import { Button } from '../wrappers/links';
import { GuideCue } from './guide-cue';
import { guideCueGroups } from './guide-cue-manager';

// One for each theme, which the gallery shows side by side.
for (const theme of Object.values(Theme)) guideCueGroups.set(theme, 2);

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
	'A tour of two steps': () => {
		// Each theme needs its own group, because a second "Filter" in the same group would be
		// turned away as already added.
		const groupId = useDarkMode() ? Theme.Dark : Theme.Light;
		return (
			<div style={{ padding: '200px 80px 0', display: 'flex', gap: 160 }}>
				{['Filter', 'Sort'].map((name, index) => (
					<GuideCue
						key={name}
						cueId={name}
						groupId={groupId}
						step={index + 1}
						title={`About ${name}`}
						description="Choose which documents you see, and in which order."
						trigger={({ ref }) => <Button ref={ref}>{name}</Button>}
					/>
				))}
			</div>
		);
	},
};
