import { Button, css, ErrorSummary, spacing, WarningSummary } from '@gannet/gannet-components/page';
import { useConnectionFormSetting } from './connection-form-settings';
import { inSmallWindow } from './small-window';

const footerStyle = css({
	display: 'grid',
	gap: spacing[200],
	padding: `${spacing[400]}px ${spacing[800]}px ${spacing[800]}px`,
	[inSmallWindow]: { padding: spacing[400] },
});
const buttonsStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	justifyContent: 'flex-end',
	gap: spacing[200],
	marginTop: spacing[200],
});

interface Message {
	message: string;
}
const getText = ({ message }: Message) => message;

interface ConnectionFormFooterProps {
	errors: Message[];
	warnings: Message[];
	/** Each of them brings its button along. */
	onCancel?: () => void;
	onSave?: () => void;
	onConnect?: () => void;
	/** The main button submits the form, then. */
	canSaveAndConnect: boolean;
}

export function ConnectionFormFooter({
	errors,
	warnings,
	onCancel,
	onSave,
	onConnect,
	canSaveAndConnect,
}: ConnectionFormFooterProps) {
	const saveAndConnectLabel = useConnectionFormSetting('saveAndConnectLabel');
	return (
		<div className={footerStyle}>
			{warnings.length > 0 && (
				<WarningSummary data-testid="connection-warnings-summary" warnings={warnings.map(getText)} />
			)}
			{errors.length > 0 && <ErrorSummary data-testid="connection-error-summary" errors={errors.map(getText)} />}
			<div className={buttonsStyle} data-testid="connection-form-buttons">
				{onCancel && (
					<Button data-testid="cancel-button" onClick={onCancel}>
						Cancel
					</Button>
				)}
				{onSave && (
					<Button data-testid="save-button" variant={canSaveAndConnect ? 'default' : 'primary'} onClick={onSave}>
						Save
					</Button>
				)}
				{onConnect && (
					<Button data-testid="connect-button" onClick={onConnect}>
						Connect
					</Button>
				)}
				{canSaveAndConnect && (
					<Button
						data-testid={onConnect ? 'save-and-connect-button' : 'connect-button'}
						variant="primary"
						type="submit"
					>
						{saveAndConnectLabel}
					</Button>
				)}
			</div>
		</div>
	);
}
