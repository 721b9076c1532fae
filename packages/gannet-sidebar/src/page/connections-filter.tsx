/*
 * Draws the search field and, beside it, a popover with a switch for active connections. Neither
 * holds the filter: each passes the parent a copy with its own field replaced, so typing keeps the
 * switch and switching keeps the pattern. The popover's open state is the one thing kept here.
 */
import {
	Body,
	css,
	Icon,
	IconButton,
	InteractivePopover,
	palette,
	SearchInput,
	spacing,
	Toggle,
} from '@gannet/gannet-components/page';
import { useId, useState } from 'react';
import { type ConnectionsFilter, makeFilterPattern } from './filter';

interface ConnectionsFilterFieldsProps {
	filter: ConnectionsFilter;
	onChange: (filter: ConnectionsFilter) => void;
	disabled: boolean;
}

const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], padding: `0 ${spacing[400]}px` });
const inputStyle = css({ flex: 1, minWidth: 0 });

/**
 * The field gets no value back, since the filter holds a pattern and not the typed text. Empty
 * text, or an unfinished pattern such as 'prod (', gives a null regex, which lets all names pass.
 */
export function ConnectionsFilterFields({ filter, onChange, disabled }: ConnectionsFilterFieldsProps) {
	return (
		<div className={rowStyle}>
			<SearchInput
				aria-label="Search"
				title="Search"
				placeholder="Search connections"
				size="small"
				disabled={disabled}
				className={inputStyle}
				onChange={({ target }) => onChange({ ...filter, regex: makeFilterPattern(target.value) })}
			/>
			<FilterOptionsPopover filter={filter} onChange={onChange} disabled={disabled} />
		</div>
	);
}

const panelStyle = css({ gap: spacing[200], padding: spacing[400] });
const optionStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200], cursor: 'pointer' });
const dotStyle = css({
	position: 'absolute',
	top: 4,
	right: 4,
	width: 6,
	height: 6,
	borderRadius: '50%',
	backgroundColor: palette.blue.base,
});

function FilterOptionsPopover({ filter, onChange, disabled }: ConnectionsFilterFieldsProps) {
	const [isOpen, setIsOpen] = useState(false);
	// Ties the label to the toggle, so that a click on the text switches it too.
	const toggleId = useId();
	// Also draws the dot on the button, which shows that the switch is on while the popover is
	// closed.
	const { excludeInactive } = filter;
	return (
		<InteractivePopover
			open={isOpen}
			setOpen={setIsOpen}
			hideCloseButton
			containerClassName={panelStyle}
			trigger={({ onClick, ref, children }) => (
				<IconButton
					ref={ref}
					aria-label="Filter connections"
					aria-haspopup="dialog"
					aria-expanded={isOpen}
					title={isOpen ? undefined : 'Filter connections'}
					disabled={disabled}
					onClick={onClick}
				>
					<Icon glyph="Filter" role="presentation" />
					{excludeInactive && <span className={dotStyle} />}
					{children}
				</IconButton>
			)}
		>
			<Body weight="medium">Filter Options</Body>
			<label htmlFor={toggleId} className={optionStyle}>
				<Toggle
					id={toggleId}
					size="small"
					checked={excludeInactive}
					onChange={excludeInactive => onChange({ ...filter, excludeInactive })}
				/>
				Show only active connections
			</label>
		</InteractivePopover>
	);
}
