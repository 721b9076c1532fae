/*
 * Gives the gallery a sample chord with two modifiers and a bracket.
 */
import { KeyboardShortcut } from './keyboard-shortcut';

export default {
	Shortcut: () => <KeyboardShortcut hotkey="mod + shift + ]" />,
};
