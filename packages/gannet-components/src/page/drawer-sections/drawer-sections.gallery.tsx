/*
 * Shows one section that opens by itself, declared deep inside the content that the anchor lays
 * out. The provider stands around both, since they find each other through its contexts.
 */
import { Body, css } from '@gannet/kit/page';
import { DrawerAnchor } from './drawer-anchor';
import { DrawerContentProvider } from './drawer-content-provider';
import { DrawerSection } from './drawer-section';

export default {
	'a section': () => (
		<DrawerContentProvider>
			<div className={css({ height: 240 })}>
				<DrawerAnchor>
					<div>
						<Body>A diagram</Body>
						<DrawerSection id="details" title="Details" label="Details" glyph="InfoWithCircle" autoOpen>
							<Body>Of what is selected in it</Body>
						</DrawerSection>
					</div>
				</DrawerAnchor>
			</div>
		</DrawerContentProvider>
	),
};
