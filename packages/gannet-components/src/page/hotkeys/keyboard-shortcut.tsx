import { css, InlineKeyCode, spacing } from '@gannet/kit/page';
import { formatHotkey } from './format-hotkey';

const keysStyle = css({ display: 'inline-flex', gap: spacing[100] });

/** Shows the keys of a chord, such as "mod + shift + ]". */
export function KeyboardShortcut({ hotkey }: { hotkey: string }) {
	const keys = formatHotkey(hotkey).split('+');
	return (
		<span className={keysStyle}>
			{keys.map(key => (
				<InlineKeyCode key={key}>{key.trim()}</InlineKeyCode>
			))}
		</span>
	);
}
