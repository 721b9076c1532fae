import {
	css,
	cx,
	FormFieldContainer,
	InlineInfoLink,
	Label,
	Link,
	RadioBox,
	RadioBoxGroup,
	TextInput,
} from '@gannet/gannet-components/page';
import { type ComponentProps, type ReactNode, useId } from 'react';

/** Where to read about a field, and what the link is called. */
interface Help {
	href: string;
	name: string;
}

type TextFieldProps = Omit<ComponentProps<typeof TextInput>, 'onChange' | 'state' | 'errorMessage'> & {
	onChange: (text: string) => void;
	error?: string;
	/** Shows an error without a text of its own. */
	isMarked?: boolean;
	help?: Help;
};

const labelStyle = css({ display: 'flex', alignItems: 'center' });

/** One line of text. The browser must not keep what is typed: most of it is about how to get into a server. */
export function TextField({ label, help, error, isMarked = Boolean(error), onChange, ...props }: TextFieldProps) {
	const id = useId();
	return (
		<FormFieldContainer>
			{help && (
				<span className={labelStyle}>
					<Label id={`${id}-label`} htmlFor={id}>
						{label}
					</Label>
					<InlineInfoLink aria-label={help.name} href={help.href} />
				</span>
			)}
			<TextInput
				{...props}
				{...(help ? { 'aria-labelledby': `${id}-label` } : { label })}
				id={id}
				spellCheck={false}
				autoComplete="off"
				state={isMarked ? 'error' : 'none'}
				errorMessage={error}
				onChange={({ target }) => onChange(target.value)}
			/>
		</FormFieldContainer>
	);
}

interface Choice {
	value: string;
	title: string;
}

const boxesStyle = css({ flexWrap: 'wrap', rowGap: 8 });

/** One of a few choices. A value that none of them has selects none. */
export function Choices({
	label,
	help,
	choices,
	value,
	size = 'compact',
	onChange,
	children,
	...rest
}: {
	label: string;
	help?: Help;
	choices: readonly Choice[];
	value: string;
	size?: 'compact' | 'full';
	onChange: (value: string) => void;
	children?: ReactNode;
	'data-testid'?: string;
}) {
	const labelId = useId();
	return (
		<FormFieldContainer>
			<span className={labelStyle}>
				<Label as="span" id={labelId}>
					{label}
				</Label>
				{help && <InlineInfoLink aria-label={help.name} href={help.href} />}
			</span>
			<RadioBoxGroup
				{...rest}
				aria-labelledby={labelId}
				size={size}
				className={cx(size === 'compact' && boxesStyle)}
				// without a value the group would keep one of its own
				value={value || 'none of them'}
				onChange={({ target }) => onChange(target.value)}
			>
				{choices.map(choice => (
					<RadioBox key={choice.value} value={choice.value}>
						{choice.title}
					</RadioBox>
				))}
			</RadioBoxGroup>
			{children}
		</FormFieldContainer>
	);
}

/** A sentence that leads to the settings of the proxy. */
export const ProxySettingsText = ({ onOpen, purpose }: { onOpen: () => void; purpose: string }) => (
	<>
		Use the{' '}
		<Link as="button" type="button" hideExternalIcon onClick={onOpen}>
			application-level proxy settings
		</Link>{' '}
		{purpose}
	</>
);
