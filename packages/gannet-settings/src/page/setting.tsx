import {
	Badge,
	Banner,
	Checkbox,
	css,
	FormFieldContainer,
	Link,
	Option,
	Select,
	spacing,
	TextInput,
} from '@gannet/gannet-components/page';
import {
	defaultSortOrderValues,
	type FeatureFlag,
	featureFlags,
	getSettingDescription,
	type PreferenceState,
} from '@gannet/gannet-preferences-model';
import { Fragment, type ReactNode } from 'react';
import type { SettingKey } from './preferences-sandbox';
import { changeFieldValue, settingsStore } from './store';

/** A value in the dialog, why it can't be changed, and the way to change it. */
export function useSetting<Key extends SettingKey>(name: Key) {
	const value = settingsStore.useSelector(({ settings }) => settings[name]);
	const state = settingsStore.useSelector(({ preferenceStates }) => preferenceStates[name]);
	const dispatch = settingsStore.useDispatch();
	const onChange = (changed: typeof value) => void dispatch(changeFieldValue(name, changed as never));
	return { value, state, isLocked: Boolean(state), onChange };
}

const explanations: Record<PreferenceState, string> = {
	'set-cli': 'This setting cannot be modified as it has been set at Gannet startup.',
	'set-global': 'This setting cannot be modified as it has been set in the global Gannet configuration file.',
	hardcoded: 'This setting cannot be modified as it is disabled for this Gannet edition.',
	derived: 'This setting cannot be modified as its value is implied by another option.',
};

const bannerStyle = css({ marginTop: spacing[200] });

export const LockedBanner = ({ state }: { state: PreferenceState | undefined }) =>
	state && (
		<Banner variant="info" className={bannerStyle}>
			{explanations[state]}
		</Banner>
	);

const badgeStyle = css({ marginLeft: spacing[200] });

function describe(name: SettingKey): { label: ReactNode; description: ReactNode } {
	const { description } = getSettingDescription(name);
	const flag: FeatureFlag | undefined = featureFlags[name as keyof typeof featureFlags];
	const label = (
		<>
			{description?.short}
			{flag?.stage === 'development' && <Badge className={badgeStyle}>dev</Badge>}
		</>
	);
	const links = description?.longReact?.map((part, index) => (
		<Fragment key={index}>{typeof part === 'string' ? part : <Link href={part.href}>{part.text}</Link>}</Fragment>
	));
	return { label, description: links ?? description?.long };
}

/** One preference as a row of the dialog. */
export const Setting = ({ name }: { name: SettingKey }) => (
	<FormFieldContainer data-testid={`setting-${name}`}>
		<SettingControl name={name} />
		<LockedBanner state={useSetting(name).state} />
	</FormFieldContainer>
);

function SettingControl({ name }: { name: SettingKey }) {
	const { value, isLocked: disabled, onChange } = useSetting(name);
	const { type } = getSettingDescription(name);
	const common = { ...describe(name), disabled };
	if (type === 'boolean')
		return <Checkbox {...common} checked={value === true} onChange={({ target }) => onChange(target.checked)} />;
	if (name === 'defaultSortOrder')
		return (
			<Select {...common} allowDeselect={false} value={String(value ?? '')} onChange={onChange}>
				{sortOrderOptions}
			</Select>
		);
	if (type !== 'string' && type !== 'number')
		throw new Error(`Do not know how to render type ${type} for preference ${name}`);
	const parse = type === 'number' ? Number : String;
	return (
		<TextInput
			{...common}
			type={type === 'number' ? 'number' : 'text'}
			min={type === 'number' ? 0 : undefined}
			optional
			spellCheck={false}
			autoComplete="off"
			value={String(value ?? '')}
			onChange={({ target }) => onChange(target.value === '' ? undefined : parse(target.value))}
		/>
	);
}

const sortOrders = getSettingDescription('defaultSortOrder').description?.options ?? {};
const sortOrderOptions = defaultSortOrderValues.map(order => (
	<Option key={order} value={order} description={sortOrders[order]?.description}>
		{sortOrders[order]?.label}
	</Option>
));
