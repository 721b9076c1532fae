/*
 * Shows `Code` with different props, from a single line to window chrome and own buttons. Apart
 * from the single line, the samples share two texts, a JSON document and a script.
 */
import { useState } from 'react';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { Code } from './code';

const json = JSON.stringify({ name: 'Ada', born: 1815, tags: ['first', null], address: { city: 'London' } }, null, 2);
/**
 * Its seven lines are two more than a folded block shows, so the expandable sample gets its
 * button.
 */
const script = `// Counts the people of each city
const people = db.getCollection("people");
function count(city) {
	return people.countDocuments({ city, active: true, name: /^A/ });
}

["London", "Paris"].map(count); // a line that is longer than the block is wide, so that it has to be scrolled`;

const options = [
	{ displayName: 'Node', language: 'javascript' as const },
	{ displayName: 'Plain', language: 'none' as const },
];

/**
 * `Code` does not remember a choice itself, so the state lives here. It holds a `displayName`,
 * because `Code` finds the current option by comparing `language` with that name.
 */
function WithLanguages() {
	const [language, setLanguage] = useState('Node');
	return (
		<Code languageOptions={options} language={language} onChange={option => setLanguage(option.displayName)}>
			{script}
		</Code>
	);
}

export default {
	JSON: () => <Code language="json">{json}</Code>,
	'One line': () => <Code language="js">db.people.find()</Code>,
	'Line numbers and highlighted lines': () => (
		<Code language="js" showLineNumbers highlightLines={[2, [4, 5]]}>
			{script}
		</Code>
	),
	'With languages': WithLanguages,
	// Without the copy button nothing is left for the panel, so the code takes the full width.
	Expandable: () => (
		<Code language="js" expandable copyable={false}>
			{script}
		</Code>
	),
	'Window chrome': () => (
		<Code language="json" showWindowChrome chromeTitle="people.json">
			{json}
		</Code>
	),
	'Own buttons': () => (
		<Code
			language="json"
			showCustomActionButtons
			customActionButtons={[
				<IconButton key="run" aria-label="Run">
					<Icon glyph="Play" />
				</IconButton>,
			]}
		>
			{json}
		</Code>
	),
};
