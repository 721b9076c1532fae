import { ConnectionString } from '@gannet/connection-string';
import { Banner, Body, Button, css, H3, Icon, spacing, useComplaintAfterPause } from '@gannet/gannet-components/page';
import { getSettingDescription } from '@gannet/gannet-preferences-model';
import { useMemo, useRef, useState } from 'react';
import { defaultConnectionString, tryParseConnectionString } from '../connection-string-parts';
import { errorMessageByFieldName } from '../form-errors';
import { getForcedOptionsWarnings } from '../warnings';
import { AdvancedConnectionOptions } from './advanced-connection-options';
import { ConnectionFormFooter } from './connection-form-footer';
import { useConnectionFormSetting } from './connection-form-settings';
import { ConnectionStringEditor } from './connection-string-editor';
import { ConnectionFormHelpCards } from './help-cards';
import { ConnectionPersonalizationForm } from './personalization-form';
import { inSmallWindow } from './small-window';
import { type ConnectionFormInput, useConnectionForm } from './use-connection-form';

/** As high as the window allows, without its menu and the margins of dialogs. */
const formStyle = css({
	display: 'flex',
	flexDirection: 'column',
	maxHeight: 'calc(100vh - 160px)',
	[inSmallWindow]: { display: 'block', '&&': { height: 'auto', maxHeight: 'none' } },
});
const contentStyle = css({
	display: 'flex',
	flexGrow: 1,
	gap: spacing[800],
	minHeight: 0,
	padding: spacing[800],
	paddingBottom: spacing[400],
	overflow: 'auto',
	scrollbarGutter: 'stable',
	[inSmallWindow]: { flexDirection: 'column', gap: spacing[400], padding: spacing[400], overflow: 'visible' },
});
const fieldsStyle = css({
	flex: 1,
	minWidth: 0,
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr)',
	gap: spacing[600],
	alignContent: 'start',
});
const titleStyle = css({ overflowWrap: 'anywhere' });
const disconnectStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[400] });
const buttonStyle = css({ flexShrink: 0 });

export interface ConnectionFormProps extends ConnectionFormInput {
	/** Leaves only name, colour and favourite to change. */
	disableEditingConnectedConnection?: boolean;
	onDisconnectClicked?: () => void;
	onCancel?: () => void;
	/** Shows the settings, at one of their tabs. */
	openSettingsModal?: (tab: string) => void;
	onAdvancedOptionsToggle?: (isOpen: boolean) => void;
}

/** What the tabs show: while the string can't be read, what it was before. */
function useConnectionStringUrl(text: string) {
	const [parsed] = useMemo(() => tryParseConnectionString(text), [text]);
	const [last, setLast] = useState(() => parsed ?? new ConnectionString(defaultConnectionString));
	if (parsed && parsed !== last) setLast(parsed);
	return parsed ?? last;
}

/** Edits a connection. Nothing of it lasts until one of the buttons hands it over. */
export function ConnectionForm({
	disableEditingConnectedConnection = false,
	onDisconnectClicked,
	onCancel,
	openSettingsModal,
	onAdvancedOptionsToggle,
	...input
}: ConnectionFormProps) {
	const { state, dispatch, save, connect, submit } = useConnectionForm(input);
	const { connectionOptions, personalizationOptions, errors, enableEditingConnectionString } = state;
	const protectConnectionStrings = useConnectionFormSetting('protectConnectionStrings');
	const isProtected = protectConnectionStrings && !state.allowEditingIfProtected;
	const isLocked = isProtected || disableEditingConnectedConnection;
	const { connectionString } = connectionOptions;
	const isUnreadable = errors.some(({ fieldName }) => fieldName === 'connectionString');
	const stringError = useComplaintAfterPause(errorMessageByFieldName(errors, 'connectionString'), connectionString);
	const connectionStringUrl = useConnectionStringUrl(connectionString);
	const warnings = useRef(state.warnings);
	if (!isUnreadable) warnings.current = state.warnings;
	const forcedOptions = useConnectionFormSetting('forceConnectionOptions');
	const showPersonalisationForm = useConnectionFormSetting('showPersonalisationForm');
	const showHelpCardsInForm = useConnectionFormSetting('showHelpCardsInForm');
	const { favorite } = input.initialConnectionInfo;

	return (
		<form
			className={formStyle}
			noValidate
			onSubmit={event => {
				event.preventDefault();
				submit();
			}}
		>
			<div className={contentStyle}>
				<div className={fieldsStyle}>
					<div>
						<H3 as="h1" className={titleStyle}>
							{favorite ? favorite.name || 'Edit Connection' : 'New Connection'}
						</H3>
						<Body>Manage your connection settings</Body>
					</div>
					{disableEditingConnectedConnection && onDisconnectClicked && (
						<Banner data-testid="disabled-connected-connection-banner">
							<div className={disconnectStyle}>
								While connected, you may only personalize your connection's name, color or favorite status. To fully
								configure it, you must first disconnect. Beware that disconnecting might cause work in progress to be
								lost.
								<Button
									size="small"
									className={buttonStyle}
									leftGlyph={<Icon glyph="Disconnect" />}
									onClick={onDisconnectClicked}
								>
									Disconnect
								</Button>
							</div>
						</Banner>
					)}
					{isProtected && !disableEditingConnectedConnection && (
						<Banner data-testid="protect-connection-strings-banner">
							Advanced Connection Options are hidden while the "
							{getSettingDescription('protectConnectionStrings').description?.short}" setting is enabled. Disable the
							setting to configure Advanced Connection Options or edit your connection string.
						</Banner>
					)}
					<ConnectionStringEditor
						connectionString={connectionString}
						error={stringError}
						isEditable={enableEditingConnectionString && !isLocked}
						onToggle={
							isLocked
								? undefined
								: enableEditing => dispatch({ type: 'set-enable-editing-connection-string', enableEditing })
						}
						onChange={newConnectionStringValue =>
							dispatch({ type: 'update-connection-string', newConnectionStringValue })
						}
						onSubmit={submit}
					/>
					{showPersonalisationForm && (
						<ConnectionPersonalizationForm
							options={personalizationOptions}
							onChange={changes =>
								dispatch({ type: 'update-connection-personalization', ...personalizationOptions, ...changes })
							}
						/>
					)}
					{!isLocked && (
						<AdvancedConnectionOptions
							disabled={isUnreadable}
							errors={isUnreadable ? [] : errors}
							connectionStringUrl={connectionStringUrl}
							connectionOptions={connectionOptions}
							updateConnectionFormField={dispatch}
							openSettingsModal={openSettingsModal}
							onToggle={isOpen => onAdvancedOptionsToggle?.(isOpen)}
						/>
					)}
				</div>
				{showHelpCardsInForm && <ConnectionFormHelpCards />}
			</div>
			<ConnectionFormFooter
				errors={isUnreadable ? [] : errors}
				warnings={stringError ? [] : [...warnings.current, ...getForcedOptionsWarnings(forcedOptions)]}
				onCancel={onCancel}
				onSave={save}
				onConnect={connect}
				canSaveAndConnect={Boolean(input.onSaveAndConnectClicked)}
			/>
		</form>
	);
}
