/*
 * Shows the stories of one group in the light and the dark theme side by side, next to a list of
 * links to the groups. The address behind `#` decides what is seen: a link changes it, the
 * listener copies it into state, and the group's name in it picks the module to load, whose
 * stories go to both sides.
 */
import { PalisadeProvider, palette } from '@gannet/kit/page';
import { type ComponentType, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { groups, type Stories } from './stories';

/** One theme's side of the page. `#kit/button/dark` shows a single group in a single theme. */
function Side({ stories, darkMode }: { stories: Stories; darkMode: boolean }) {
	const style = {
		flex: '1 1 0',
		minWidth: 0,
		padding: 24,
		color: darkMode ? palette.gray.light2 : palette.black,
		background: darkMode ? palette.black : palette.white,
	};
	return (
		<PalisadeProvider darkMode={darkMode}>
			<section style={style}>
				{Object.entries(stories).map(([title, Story]: [string, ComponentType]) => (
					<article key={title} style={{ marginBottom: 32 }}>
						<h2 style={{ font: '600 12px sans-serif', opacity: 0.7 }}>{title}</h2>
						<Story />
					</article>
				))}
			</section>
		</PalisadeProvider>
	);
}

function Gallery() {
	const [address, setAddress] = useState(location.hash.slice(1));
	const [stories, setStories] = useState<Stories>({});
	// Splits only before a final `dark` or `light`, since names of groups have slashes too:
	// `kit/button/dark` gives `kit/button` and `dark`. Without a theme both sides and the list are
	// shown.
	const [group = '', theme] = address.split(/\/(?=dark$|light$)/);
	useEffect(() => {
		const follow = () => setAddress(location.hash.slice(1));
		addEventListener('hashchange', follow);
		return () => removeEventListener('hashchange', follow);
	}, []);
	useEffect(() => {
		// Emptied first, so a name that is no group shows no stories.
		setStories({});
		void groups[group]?.().then(module => setStories(module.default));
	}, [group]);
	return (
		<div style={{ display: 'flex', minHeight: '100vh' }}>
			{!theme && (
				<nav style={{ padding: 16, font: '13px sans-serif', lineHeight: 1.8 }}>
					{Object.keys(groups).map(name => (
						<div key={name}>
							<a href={`#${name}`} aria-current={name === group ? 'page' : undefined}>
								{name}
							</a>
						</div>
					))}
				</nav>
			)}
			{theme !== 'dark' && <Side key={`${group} light`} stories={stories} darkMode={false} />}
			{theme !== 'light' && <Side key={`${group} dark`} stories={stories} darkMode />}
		</div>
	);
}

document.body.style.margin = '0';
createRoot(document.getElementById('gallery') as HTMLElement).render(<Gallery />);
