import type { ConnectionOptions } from '@gannet/connection-info';
import type { ConnectionString } from '@gannet/connection-string';
import type { ConnectionFormFieldUpdate } from '../../field-updates';
import type { ConnectionFormError } from '../../form-errors';

/** What every tab of the advanced options gets. */
export interface TabProps {
	errors: ConnectionFormError[];
	connectionStringUrl: ConnectionString;
	connectionOptions: ConnectionOptions;
	updateConnectionFormField: (action: ConnectionFormFieldUpdate) => void;
	/** Shows the settings, at one of their tabs. */
	openSettingsModal?: (tab: string) => void;
}
