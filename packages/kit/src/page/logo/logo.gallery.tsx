/*
 * Lays out the logos in several colours and the product marks in several sizes, to be compared by
 * eye.
 */
import { useDarkModeTheme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { Logo, type LogoProps } from './logo';
import { PlotwellLogoMark, SkyloftLogoMark, TidewayLogoMark } from './product-mark';

const row = css({ display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: 16, marginBottom: 16 });
const names = ['VeltoDBLogo', 'VeltoDBLogoMark', 'SkyloftNavGraphic', 'SkyloftLogoLockup'] as const;

export default {
	logos: () => {
		// The first colour follows the theme, so that it stands out from the ground in either
		// mode.
		const colors: LogoProps['color'][] = [
			useDarkModeTheme().darkMode ? 'white' : 'black',
			'green-dark-2',
			'green-base',
		];
		return colors.map(color => (
			<div key={color} className={row}>
				{names.map(name => (
					<Logo key={name} name={name} color={color} aria-label={`${name} ${color}`} />
				))}
			</div>
		));
	},
	'product marks': () => {
		const { darkMode } = useDarkModeTheme();
		// Size 10 shows the flat colours, the default of 18 and 48 show the gradients, and the
		// last one is in a single colour.
		return [SkyloftLogoMark, PlotwellLogoMark, TidewayLogoMark].map(Mark => (
			<div key={Mark.displayName} className={row}>
				<Mark size={10} />
				<Mark />
				<Mark size={48} />
				<Mark size={48} knockout darkMode={darkMode} />
			</div>
		));
	},
};
