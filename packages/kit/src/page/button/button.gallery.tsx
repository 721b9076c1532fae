/*
 * Renders buttons in their variants, states and sizes, as an object of named functions that each
 * return one scene. Row draws a button per variant and serves the plain, hovered, focused and
 * disabled scenes, which differ only in the props it passes on.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Button, ButtonSize, ButtonVariant } from './button';

const row = css({ display: 'flex', flexWrap: 'wrap', gap: 12, alignItems: 'center', padding: 4 });

const Spinner = ({ className }: { className?: string }) => <Icon glyph="Refresh" className={className} />;

/**
 * The state is spread last, and React writes a data-hover of true as the string "true", which is
 * what the selectors in button-looks match.
 */
const Row = ({ state }: { state?: object }) => (
	<div className={row}>
		{Object.values(ButtonVariant).map(variant => (
			<Button key={variant} variant={variant} leftGlyph={<Icon glyph="Plus" />} {...state}>
				{variant}
			</Button>
		))}
	</div>
);

export default {
	variants: () => <Row />,
	'hovered, focused': () => (
		<>
			<Row state={{ 'data-hover': true }} />
			<Row state={{ 'data-focus': true }} />
		</>
	),
	disabled: () => <Row state={{ disabled: true }} />,
	sizes: () => (
		<div className={row}>
			{Object.values(ButtonSize).map(size => (
				<Button key={size} size={size} leftGlyph={<Icon glyph="Plus" />} rightGlyph={<Icon glyph="CaretDown" />}>
					{size}
				</Button>
			))}
			<Button baseFontSize={16}>large text</Button>
		</div>
	),
	'glyph alone, link': () => (
		<div className={row}>
			{Object.values(ButtonVariant).map(variant => (
				<Button key={variant} variant={variant} leftGlyph={<Icon glyph="Refresh" />} aria-label="Refresh" />
			))}
			<Button href="#kit/button">Link</Button>
		</div>
	),
	// The first has no loadingText, so its children stay and hold the width; in the second the
	// text replaces them.
	loading: () => (
		<div className={row}>
			<Button isLoading loadingIndicator={<Spinner />}>
				keeps its width
			</Button>
			<Button isLoading loadingIndicator={<Spinner />} loadingText="Loading">
				hidden
			</Button>
		</div>
	),
};
