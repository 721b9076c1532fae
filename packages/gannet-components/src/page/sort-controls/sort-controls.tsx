import { css, Label, Option, Select, spacing } from '@gannet/kit/page';
import { type ReactElement, useId, useState } from 'react';
import { Icon } from '../wrappers/icon';
import { Button } from '../wrappers/links';

interface SortOption {
	/** Field of the items to sort by. */
	name: string;
	label: string;
}

export interface SortState {
	name: string | null;
	/** 1 ascending, −1 descending. */
	order: 1 | -1;
}

interface SortControlsSettings {
	isDisabled?: boolean;
	/** What the user has chosen, and its setter, when the choice is to outlive the controls. */
	choice?: [SortState | undefined, (choice: SortState) => void];
}

const unsorted: SortState = { name: null, order: 1 };

const controlsStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const labelStyle = css({ margin: '0 !important', padding: '0 !important', whiteSpace: 'nowrap' });

/** Lets the user choose an order. Gives the controls to draw, and what was chosen for `useSortedItems`. */
export function useSortControls(
	options: readonly SortOption[],
	{ isDisabled = false, choice }: SortControlsSettings = {},
): [ReactElement, SortState] {
	const id = useId();
	const ownChoice = useState<SortState>();
	const [state = { name: options[0]?.name ?? null, order: 1 }, setState] = choice ?? ownChoice;
	const { name, order } = state;
	const glyph = order === 1 ? 'SortAscending' : 'SortDescending';
	const longestLabel = Math.max(0, ...options.map(({ label }) => label.length));
	const controls = (
		<div className={controlsStyle}>
			<Label id="sort-by" htmlFor={id} className={labelStyle}>
				Sort by
			</Label>
			<Select
				id={id}
				aria-labelledby="sort-by"
				allowDeselect={false}
				disabled={isDisabled}
				defaultValue={name ?? undefined}
				onChange={value => setState({ name: value || null, order })}
				style={{ minWidth: `calc(${longestLabel}ch + 64px)` }}
			>
				{options.map(option => (
					<Option key={option.name} value={option.name}>
						{option.label}
					</Option>
				))}
			</Select>
			<Button
				rightGlyph={<Icon glyph={glyph} />}
				aria-label={glyph}
				title={glyph}
				disabled={!name || isDisabled}
				onClick={() => setState({ name, order: order === 1 ? -1 : 1 })}
			/>
		</div>
	);
	return [controls, isDisabled ? unsorted : state];
}
