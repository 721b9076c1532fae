/*
 * Shows the banner in its variants, with a dismiss button, and with larger text with and without a
 * picture. The keys of the default export name the examples, and their values are components.
 */
import { useState } from 'react';
import { glyphs } from '../icon/glyphs';
import { Link } from '../typography/link';
import { Banner, BannerVariant } from './banner';

function Dismissible() {
	// The banner doesn't close by itself, so its owner has to remember the click and stop drawing
	// it.
	const [isOpen, setIsOpen] = useState(true);
	return (
		isOpen && (
			<Banner variant="warning" dismissible onClose={() => setIsOpen(false)}>
				A message of several lines that can be closed. It runs up to the button and no further, however narrow the
				window becomes.
			</Banner>
		)
	);
}

export default {
	Variants: () =>
		Object.values(BannerVariant).map(variant => (
			<Banner key={variant} variant={variant} style={{ marginBottom: 8 }}>
				This is {variant}. <Link href="#more">Read more</Link>
			</Banner>
		)),
	Dismissible,
	'Larger text, with a picture': () => (
		<Banner baseFontSize={16} image={<glyphs.Sparkle role="presentation" />}>
			Something new
		</Banner>
	),
	'Larger text': () => <Banner baseFontSize={16}>Something to know</Banner>,
};
