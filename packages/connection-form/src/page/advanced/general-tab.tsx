import {
	Banner,
	Checkbox,
	Description,
	FormFieldContainer,
	Label,
	ListEditor,
	TextInput,
} from '@gannet/gannet-components/page';
import { useId } from 'react';
import { errorMessageByFieldIndex, errorMessageByFieldName, fieldHasError } from '../../form-errors';
import { Choices } from './fields';
import type { TabProps } from './tab-props';

const schemes = ['veltodb', 'veltodb+srv'].map(value => ({ value, title: value }));

export const GeneralTab = (props: TabProps) => (
	<>
		<ConnectionSchemeInput {...props} />
		<HostInput {...props} />
	</>
);

function ConnectionSchemeInput({ errors, connectionStringUrl: { isSRV }, updateConnectionFormField }: TabProps) {
	const error = errorMessageByFieldName(errors, 'isSrv');
	return (
		<Choices
			label="Connection String Scheme"
			choices={schemes}
			value={isSRV ? 'veltodb+srv' : 'veltodb'}
			size="full"
			onChange={value => updateConnectionFormField({ type: 'update-connection-scheme', isSrv: value !== 'veltodb' })}
			data-testid="connection-scheme-radiobox-group"
		>
			<Description>
				{isSRV
					? 'DNS Seed List Connection Format. The +srv indicates to the client that the hostname that follows corresponds to a DNS SRV record.'
					: 'Standard Connection String Format. The standard format of the VeltoDB connection URI is used to connect to a VeltoDB deployment: standalone, replica set, or a sharded cluster.'}
			</Description>
			{error && <Banner variant="danger">{error}</Banner>}
		</Choices>
	);
}

function HostInput({ errors, connectionStringUrl, updateConnectionFormField }: TabProps) {
	const { hosts, isSRV, searchParams } = connectionStringUrl;
	const labelId = useId();
	const isDirect = searchParams.get('directConnection') === 'true';
	return (
		<>
			<FormFieldContainer>
				<Label as="span" id={labelId}>
					{isSRV ? 'Hostname' : 'Host'}
				</Label>
				<ListEditor
					items={hosts}
					disableAddButton={() => isSRV}
					disableRemoveButton={() => isSRV}
					addButtonTestId="connection-add-host-button"
					removeButtonTestId="connection-remove-host-button"
					onAddItem={fieldIndexToAddAfter => updateConnectionFormField({ type: 'add-new-host', fieldIndexToAddAfter })}
					onRemoveItem={fieldIndexToRemove => updateConnectionFormField({ type: 'remove-host', fieldIndexToRemove })}
					renderItem={(host, fieldIndex) => (
						<TextInput
							aria-labelledby={labelId}
							spellCheck={false}
							autoComplete="off"
							value={host}
							state={fieldHasError(errors, 'hosts') ? 'error' : 'none'}
							errorMessage={errorMessageByFieldIndex(errors, 'hosts', fieldIndex)}
							onChange={({ target }) =>
								updateConnectionFormField({ type: 'update-host', fieldIndex, newHostValue: target.value })
							}
							data-testid={`connection-host-input-${fieldIndex}`}
						/>
					)}
				/>
			</FormFieldContainer>
			{(isDirect || (!isSRV && hosts.length === 1)) && (
				<FormFieldContainer>
					<Checkbox
						label="Direct Connection"
						description="Specifies whether to force dispatch all operations to the specified host."
						checked={isDirect}
						onChange={({ target }) =>
							updateConnectionFormField(
								target.checked
									? { type: 'update-search-param', currentKey: 'directConnection', value: 'true' }
									: { type: 'delete-search-param', key: 'directConnection' },
							)
						}
						data-testid="direct-connection-checkbox"
					/>
				</FormFieldContainer>
			)}
		</>
	);
}
