import { Banner, Body, Button, css, H3, Icon, spacing } from '@gannet/gannet-components/page';
import { getSettingDescription } from '@gannet/gannet-preferences-model';
import { getForcedOptionsWarnings } from '../warnings';
import { ConnectionFormFooter } from './connection-form-footer';
import { useConnectionFormSetting } from './connection-form-settings';
import { ConnectionStringEditor } from './connection-string-editor';
import { ConnectionFormHelpCards } from './help-cards';
import { ConnectionPersonalizationForm } from './personalization-form';
import { type ConnectionFormInput, useConnectionForm } from './use-connection-form';

/** As high as the window allows, without its menu and the margins of dialogs. */
const formStyle = css({ display: 'flex', flexDirection: 'column', maxHeight: 'calc(100vh - 160px)' });
const contentStyle = css({
	display: 'flex',
	gap: spacing[800],
	minHeight: 0,
	padding: spacing[800],
	paddingBottom: spacing[400],
	overflow: 'auto',
});
const fieldsStyle = css({ flex: 1, minWidth: 0, display: 'grid', gap: spacing[600], alignContent: 'start' });
const titleStyle = css({ overflowWrap: 'anywhere' });
const disconnectStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[400] });
const buttonStyle = css({ flexShrink: 0 });

export interface ConnectionFormProps extends ConnectionFormInput {
	/** Leaves only name, colour and favourite to change. */
	disableEditingConnectedConnection?: boolean;
	onDisconnectClicked?: () => void;
	onCancel?: () => void;
}

/** Edits a connection. Nothing of it lasts until one of the buttons hands it over. */
export function ConnectionForm({
	disableEditingConnectedConnection = false,
	onDisconnectClicked,
	onCancel,
	...input
}: ConnectionFormProps) {
	const { state, dispatch, save, connect, submit } = useConnectionForm(input);
	const { connectionOptions, personalizationOptions, errors, enableEditingConnectionString } = state;
	const protectConnectionStrings = useConnectionFormSetting('protectConnectionStrings');
	const isProtected = protectConnectionStrings && !state.allowEditingIfProtected;
	const isLocked = isProtected || disableEditingConnectedConnection;
	const stringError = errors.find(({ fieldName }) => fieldName === 'connectionString');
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
						connectionString={connectionOptions.connectionString}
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
					{stringError && <Banner variant="danger">{stringError.message}</Banner>}
					{showPersonalisationForm && (
						<ConnectionPersonalizationForm
							options={personalizationOptions}
							onChange={changes =>
								dispatch({ type: 'update-connection-personalization', ...personalizationOptions, ...changes })
							}
						/>
					)}
				</div>
				{showHelpCardsInForm && <ConnectionFormHelpCards />}
			</div>
			<ConnectionFormFooter
				errors={stringError ? [] : errors}
				warnings={stringError ? [] : [...state.warnings, ...getForcedOptionsWarnings(forcedOptions)]}
				onCancel={onCancel}
				onSave={save}
				onConnect={connect}
				canSaveAndConnect={Boolean(input.onSaveAndConnectClicked)}
			/>
		</form>
	);
}
