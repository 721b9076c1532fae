import { Binary } from '@gannet/bson';
import { plainText } from '@gannet/bson-type-checker';
import { makerPage } from '@gannet/gannet-build-settings';
import { codePalette, css, cx, spacing } from '@gannet/kit/page';
import { type ComponentPropsWithRef, useMemo } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { Link } from '../wrappers/links';
import { truncateText, valueText } from './value-text';

const valueStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
const stringStyle = css({
	whiteSpace: 'pre-wrap',
	overflowWrap: 'anywhere',
	// A Hebrew or Arabic sentence is read from right to left, but stands where other values do.
	unicodeBidi: 'plaintext',
	textAlign: 'left',
});

/** What isn't text isn't selected either: a selection holds the digits alone, which is what people look for elsewhere. */
const objectIdStyle = css({ '&::before': { content: `"ObjectId('"` }, '&::after': { content: `"')"` } });

const styleOfType: Record<string, string> = { String: stringStyle, ObjectId: objectIdStyle };

/** The colour of a type in the code palette; others have that of the text around them. */
const colorOfType = { Int32: 9, Double: 9, Decimal128: 9, Date: 9, Boolean: 10, String: 7, ObjectId: 5 } as const;

// Classes are put together once: there are hundreds of values on a page.
const looksFor = (theme: 'light' | 'dark'): Record<string, string> =>
	Object.fromEntries(
		Object.entries(colorOfType).map(([type, color]) => [
			type,
			cx(valueStyle, styleOfType[type], css({ color: codePalette[theme][color] })),
		]),
	);
const looks = { light: looksFor('light'), dark: looksFor('dark') };

export function BSONValueContainer({
	type,
	className,
	...rest
}: ComponentPropsWithRef<'div'> & {
	/** The name of a BSON type. */
	type?: string;
}) {
	const look = looks[useDarkMode() ? 'dark' : 'light'][type ?? ''] ?? valueStyle;
	const typeClassName = `element-value-is-${type?.toLowerCase() ?? 'unknown'}`;
	return <div {...rest} className={`element-value ${typeClassName} ${className ? cx(look, className) : look}`} />;
}

const helpLinkStyle = css({ marginLeft: spacing[100], color: 'inherit' });
const helpLinkName = 'Gannet In-Use Encryption documentation';

const EncryptedValue = () => (
	<BSONValueContainer type="Binary" title="Encrypted">
		*********
		<Link
			href={makerPage('/docs/gannet/current/in-use-encryption-tutorial/')}
			hideExternalIcon
			aria-label={helpLinkName}
			title={helpLinkName}
			data-testid="bson-value-in-use-encryption-docs-link"
			className={helpLinkStyle}
		>
			<Icon glyph="QuestionMarkWithCircle" size="small" role="presentation" />
		</Link>
	</BSONValueContainer>
);

/** More than a platform shows in a tooltip; megabytes of it would hold up the page for seconds. */
const maxTitleLength = 4000;

function TextValue({ type, value }: BSONValueProps) {
	const text = useMemo(() => valueText(type, value), [type, value]);
	const title = truncateText(type === 'String' ? plainText(value) : text, maxTitleLength);
	return (
		<BSONValueContainer type={type === 'Array' ? undefined : type} title={title}>
			{text}
		</BSONValueContainer>
	);
}

interface BSONValueProps {
	/** The name of the value's BSON type. */
	type: string;
	value: unknown;
}

/** A value of the database in the shell's notation, coloured by its type. */
export function BSONValue({ type, value }: BSONValueProps) {
	if (value instanceof Binary && value.subtype === Binary.SUBTYPE_ENCRYPTED) return <EncryptedValue />;
	return <TextValue type={type} value={value} />;
}
