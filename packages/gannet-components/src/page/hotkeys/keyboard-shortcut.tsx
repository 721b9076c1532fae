import { css, InlineKeyCode } from '@gannet/kit/page';
import { formatHotkey } from './format-hotkey';

const keysStyle = css({ display: 'inline-flex', gap: 4 });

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
