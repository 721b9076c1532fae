/*
 * Sample chips for a gallery: the variants at both font sizes, and a row with a plain, a disabled
 * and a shortened chip.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Chip } from './chip';

const variants = ['gray', 'blue', 'green', 'purple', 'red', 'yellow'] as const;
const row = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8, marginBottom: 8 });
/**
 * `Chip` draws its dismiss button when a handler is given, so the samples pass one that does
 * nothing.
 */
const ignore = () => {};

export default {
	variants: () => (
		<>
			{([13, 16] as const).map(size => (
				<div key={size} className={row}>
					{variants.map(variant => (
						<Chip
							key={variant}
							label={variant}
							variant={variant}
							baseFontSize={size}
							glyph={<Icon glyph="Bulb" role="presentation" />}
							onDismiss={ignore}
						/>
					))}
				</div>
			))}
		</>
	),
	// With a limit of 12 the last label is cut to `A label that…`.
	states: () => (
		<div className={row}>
			<Chip label="Plain" />
			<Chip label="Disabled" disabled onDismiss={ignore} glyph={<Icon glyph="Bulb" role="presentation" />} />
			<Chip label="A label that is too long" chipCharacterLimit={12} onDismiss={ignore} />
		</div>
	),
};
