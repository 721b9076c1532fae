/*
 * Shows the building blocks of forms, one entry for each kind, with sample texts. Where a block
 * leaves its state to an owner, the entry plays that part with `useState` and hands the new value
 * straight back. The first accordions do without, as they can keep their state themselves.
 */
import { Body, Label } from '@gannet/kit/page';
import { useState } from 'react';
import { TextInput } from '../wrappers/text-input';
import { Accordion } from './accordion';
import { CollapsibleFieldSet } from './collapsible-field-set';
import { FormFieldContainer } from './form-field-container';
import { InlineDefinition } from './inline-definition';
import { OptionsToggle } from './options-toggle';
import { SelectList } from './select-list';
import { ErrorSummary, WarningSummary } from './summaries';

/**
 * Three, because a summary looks different for one problem, for two and for more. The entries
 * below take one text, the first two and the whole list.
 */
const problems = ['The port is not a number.', 'The host is missing.', 'The password is missing.'];

export default {
	Summaries: () => (
		<>
			<ErrorSummary errors={problems[0]} />
			<ErrorSummary errors={problems.slice(0, 2)} dismissible />
			<WarningSummary warnings={problems} onAction={() => {}} actionText="Review" />
		</>
	),
	Rows: () => (
		<>
			<FormFieldContainer>
				<TextInput label="Host" />
			</FormFieldContainer>
			<FormFieldContainer>
				<TextInput label="Port" defaultValue={27017} />
			</FormFieldContainer>
		</>
	),
	Definition: () => (
		<Body as="div">
			The{' '}
			<InlineDefinition definition="The fields by which a collection is spread over shards.">
				shard key
			</InlineDefinition>{' '}
			stays for ever.
		</Body>
	),
	'Sections that open': () => {
		// The toggle only reports clicks. The options it controls are hidden by this state, in an
		// element whose id matches `aria-controls`.
		const [isExpanded, setIsExpanded] = useState(false);
		const [isCapped, setIsCapped] = useState(true);
		return (
			<>
				<Accordion text="Advanced options" hintText="(optional)" defaultOpen>
					<Body>Time series, clustered index …</Body>
				</Accordion>
				<Accordion text="Closed" />
				<OptionsToggle
					aria-controls="options"
					isExpanded={isExpanded}
					onToggleOptions={() => setIsExpanded(!isExpanded)}
				/>
				<div id="options" hidden={!isExpanded}>
					<Label as="div">Options</Label>
				</div>
				<CollapsibleFieldSet
					label="Capped collection"
					description="Keeps the newest documents only."
					toggled={isCapped}
					onToggle={setIsCapped}
				>
					<FormFieldContainer>
						<TextInput label="Size in bytes" />
					</FormFieldContainer>
				</CollapsibleFieldSet>
			</>
		);
	},
	'Select list': () => {
		// Only the first one starts out selected, so the list opens with a part of it chosen.
		// `orders` becomes `{ id: 'orders', title: 'shop.orders', selected: true }`.
		const [items, setItems] = useState(
			['orders', 'customers', 'visits'].map((id, index) => ({ id, title: `shop.${id}`, selected: index === 0 })),
		);
		// `onChange` brings the whole list back, so the setter can take it as it is.
		return <SelectList items={items} onChange={setItems} label={{ name: 'Collection', displayLabelKey: 'title' }} />;
	},
};
