/*
 * Shows an introduction and one Setting for each key of a fixed list, in the order of that list.
 */
import { Body } from '@gannet/gannet-components/page';
import type { SettingKey } from '../preferences-sandbox';
import { Setting } from '../setting';

/** Elsewhere the system's own settings say which program opens a link. */
const offersURLHandlers = navigator.platform.includes('Win');

/**
 * On a platform without "Win" in its name the spread adds an empty array, so the list has nine
 * keys there and ten on Windows.
 */
const settings: SettingKey[] = [
	'readOnly',
	'enableShell',
	'protectConnectionStrings',
	'defaultSortOrder',
	'showKerberosPasswordField',
	'maxTimeMS',
	'enableDevTools',
	...(offersURLHandlers ? ['installURLHandlers' as const] : []),
	'enableShowDialogOnQuit',
	'enableDbAndCollStats',
];

export const GeneralSettings = () => (
	<>
		<Body>
			To enhance the user experience, Gannet can enable or disable particular features. Please choose from the settings
			below:
		</Body>
		{settings.map(name => (
			<Setting key={name} name={name} />
		))}
	</>
);
