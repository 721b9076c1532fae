/*
 * Edits the proxy preference, a single serialized value, as a mode, an address and a list of
 * excluded hosts. ProxySettings parses the value on each render and writes it back whole with the
 * changed part replaced. The manual form keeps the address in local state besides, because text
 * that isn't a valid address yet must stay in the field without reaching the setting.
 * useProxyAddress brings the two together again when the setting changes.
 */
import {
	Banner,
	FormFieldContainer,
	InlineCode,
	RadioBox,
	RadioBoxGroup,
	TextInput,
} from '@gannet/gannet-components/page';
import { parseProxyPreference, serializeProxyPreference } from '@gannet/gannet-preferences-model';
import { useEffect, useRef, useState } from 'react';
import { LockedBanner, useSetting } from '../setting';
import { buildProxyAddress, editProxyAddress, type ProxyAddress, readProxyAddress } from './proxy-address';

type ProxyOptions = ReturnType<typeof parseProxyPreference>;

/**
 * The options say which values a click on the mode writes. The empty proxy of 'custom' is what
 * tells it from 'env', as both have the flag set.
 */
const modes: { id: string; name: string; options: ProxyOptions }[] = [
	{ id: 'no-proxy', name: 'No Proxy', options: { proxy: undefined, useEnvironmentVariableProxies: false } },
	{ id: 'env', name: 'System Proxy', options: { proxy: undefined, useEnvironmentVariableProxies: true } },
	{ id: 'custom', name: 'Manual Configuration', options: { proxy: '', useEnvironmentVariableProxies: true } },
];

/**
 * Tests for a string, not for a filled one: with { proxy: '', useEnvironmentVariableProxies: true
 * } the mode is 'custom', so the form stays while its address is still empty.
 */
function getMode({ proxy, useEnvironmentVariableProxies }: ProxyOptions) {
	if (typeof proxy === 'string') return 'custom';
	return useEnvironmentVariableProxies ? 'env' : 'no-proxy';
}

export function ProxySettings() {
	const { value, state, isLocked, onChange } = useSetting('proxy');
	const options = parseProxyPreference(value);
	const mode = getMode(options);
	// The changes win over the present options, even where they are undefined: 'no-proxy' thus
	// removes the old address, which would stay if its key were left out. Excluded hosts aren't
	// part of a mode and outlast a change of it.
	const change = (changes: ProxyOptions) => onChange(serializeProxyPreference({ ...options, ...changes }));
	return (
		<>
			<RadioBoxGroup
				aria-label="Proxy Configuration"
				size="full"
				value={mode}
				onChange={({ target }) => change(modes.find(({ id }) => id === target.value)?.options ?? {})}
			>
				{modes.map(({ id, name }) => (
					<RadioBox key={id} value={id} disabled={isLocked}>
						{name}
					</RadioBox>
				))}
			</RadioBoxGroup>
			{mode === 'custom' && (
				<ManualConfiguration proxy={options.proxy} disabled={isLocked} onChange={proxy => change({ proxy })} />
			)}
			{mode !== 'no-proxy' && (
				<FormFieldContainer>
					<TextInput
						label="Excluded hosts"
						description="Comma-separated list of hostnames and IP addresses. Connections to these hosts will not be forwarded through the proxy."
						optional
						spellCheck={false}
						autoComplete="off"
						disabled={isLocked}
						value={options.noProxyHosts ?? ''}
						onChange={({ target }) => change({ noProxyHosts: target.value })}
					/>
				</FormFieldContainer>
			)}
			<LockedBanner state={state} />
		</>
	);
}

interface ManualConfigurationProps {
	proxy?: string;
	disabled: boolean;
	onChange: (proxy: string) => void;
}

function ManualConfiguration({ proxy, disabled, onChange }: ManualConfigurationProps) {
	const [address, setAddress] = useProxyAddress(proxy);
	const edit = (changes: Partial<ProxyAddress>) => {
		const { edited, proxy } = editProxyAddress(address, changes);
		setAddress(edited);
		// An address that can't be used comes back without a text to store, so the setting keeps
		// its last usable one. An emptied address gives '', which has to be stored, hence the
		// comparison with undefined.
		if (proxy !== undefined) onChange(proxy);
	};
	// The form can't be submitted while this address, which isn't part of the settings, stands in it.
	const urlField = useRef<HTMLInputElement>(null);
	// The empty message makes the field valid again once the error is gone.
	useEffect(() => urlField.current?.setCustomValidity(address.error ?? ''), [address.error]);
	const common = { disabled, spellCheck: false, autoComplete: 'off' };
	return (
		<>
			<FormFieldContainer>
				<TextInput
					{...common}
					ref={urlField}
					label="Proxy URL"
					description={
						<>
							Specify a <InlineCode>http://</InlineCode>, <InlineCode>https://</InlineCode>,{' '}
							<InlineCode>socks5://</InlineCode> or <InlineCode>pac+https://</InlineCode> URL.
						</>
					}
					required={false}
					placeholder="https://proxy.example:8080"
					value={address.url}
					state={address.error ? 'error' : 'none'}
					errorMessage={address.error}
					onChange={({ target }) => edit({ url: target.value.trim() })}
				/>
			</FormFieldContainer>
			<FormFieldContainer>
				<TextInput
					{...common}
					label="Username"
					optional
					value={address.username}
					onChange={({ target }) => edit({ username: target.value })}
				/>
			</FormFieldContainer>
			<FormFieldContainer>
				<TextInput
					{...common}
					label="Password"
					type="password"
					optional
					value={address.password}
					onChange={({ target }) => edit({ password: target.value })}
				/>
			</FormFieldContainer>
			{(address.username || address.password) && (
				<Banner variant="warning">
					Some resources, such as map data for geographic visualizations, cannot currently be loaded through proxies
					which require authentication.
				</Banner>
			)}
		</>
	);
}

/** The address in the fields. It is read anew whenever the setting isn't what the fields say. */
function useProxyAddress(proxy = '') {
	// source is the setting for which the address was last checked. A difference from the present
	// one means that the setting has changed since, through these fields or from elsewhere.
	const [{ address, source }, setState] = useState(() => ({ address: readProxyAddress(proxy), source: proxy }));
	let current = address;
	if (source !== proxy) {
		// An address typed without its final slash may be stored with one; built again it equals
		// the setting, and the text stays as typed. The order matters: buildProxyAddress throws
		// for an address with an error, so that is tested first. An empty setting is read anew in
		// any case, because otherwise a user name without an address would stay in its field.
		if (!proxy || address.error || buildProxyAddress(address) !== proxy) current = readProxyAddress(proxy);
		// Setting state while rendering makes React render again at once. By then source equals
		// proxy, so this doesn't repeat.
		setState({ address: current, source: proxy });
	}
	// Records the setting as it was before the edit. If the edit changes it, the next render
	// compares the two; if the text was unusable, nothing differs and it stays.
	const setAddress = (edited: ProxyAddress) => setState({ address: edited, source: proxy });
	return [current, setAddress] as const;
}
