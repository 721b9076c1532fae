/*
 * Draws the two kinds of box in the plan tree: a plain label for a shard, and a card with figures,
 * clock and highlights for a stage. The parent holds which card is open; a card only reports
 * clicks through onToggle and gets isOpen back. The sizes here have to agree with the heights that
 * the layout reckons with, because boxes are placed before they are drawn.
 */
import type { Document } from '@gannet/bson';
import { Badge, css, Icon, KeylineCard, spacing } from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor } from '@gannet/gannet-editor/page';
import { memo } from 'react';
import { Clock } from './clock';
import { nodeWidth } from './layout';
import type { PlanNode } from './plan-nodes';

const shardStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
	boxSizing: 'border-box',
	width: nodeWidth,
	height: 32,
	fontWeight: 'bold',
});

/**
 * Keeps both ends of a long name, where names tend to differ: "analytics-cluster-shard7" becomes
 * "analyt…ard7". The whole name stays in the title.
 */
const shorten = (name: string) => (name.length > 20 ? `${name.slice(0, 6)}…${name.slice(-4)}` : name);

export const ShardCard = ({ name }: { name: string }) => (
	<KeylineCard className={shardStyle} title={name}>
		{shorten(name).toUpperCase()}
	</KeylineCard>
);

const cardStyle = css({
	boxSizing: 'border-box',
	width: nodeWidth,
	padding: `${spacing[150]}px ${spacing[300]}px`,
	cursor: 'pointer',
});
/**
 * Unsetting everything also removes the browser's focus ring, so one is drawn again below for
 * keyboard users.
 */
const headingStyle = css({
	all: 'unset',
	display: 'flex',
	alignItems: 'center',
	gap: spacing[100],
	maxWidth: '100%',
	fontWeight: 'bold',
	lineHeight: '20px',
	overflowWrap: 'anywhere',
	'&:focus-visible': { outline: '2px solid currentcolor', outlineOffset: 2, borderRadius: 4 },
});
/**
 * As high as the clock, so that the row has the same height with or without the number returned.
 */
const figuresStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	gap: spacing[200],
	height: 50,
});
const figureStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], fontSize: 12 });
const highlightsStyle = css({ margin: 0, borderTop: '1px solid', paddingTop: 1 });
/**
 * The layout reserves 20 pixels for each highlight, so a long value is cut off instead of wrapping
 * onto a second line.
 */
const highlightStyle = css({ overflow: 'hidden', whiteSpace: 'nowrap', textOverflow: 'ellipsis', lineHeight: '20px' });

interface StageCardProps {
	node: PlanNode;
	/** Milliseconds that the whole plan took. */
	totalTime: number;
	isOpen: boolean;
	onToggle: (id: string) => void;
}

/** One step of a plan. A click anywhere on it shows all that the server says about it. */
export const StageCard = memo(function StageCard({ node, totalTime, isOpen, onToggle }: StageCardProps) {
	// The button has no handler of its own: its click, also from the keyboard, rises to the card.
	// A second handler there would toggle twice and leave the card as it was.
	const { id, name, nReturned, highlights, details } = node;
	return (
		<KeylineCard className={cardStyle} onClick={() => onToggle(id)} data-testid="explain-stage">
			<button type="button" aria-expanded={isOpen} className={headingStyle}>
				<Icon glyph={isOpen ? 'ChevronDown' : 'ChevronRight'} role="presentation" />
				{name}
			</button>
			<div className={figuresStyle}>
				{nReturned !== undefined && (
					<span className={figureStyle}>
						Returned <Badge>{nReturned}</Badge>
					</span>
				)}
				<span className={figureStyle}>
					Execution Time <Clock node={node} totalTime={totalTime} />
				</span>
			</div>
			{highlights.length > 0 && (
				<div className={highlightsStyle}>
					{highlights.map(([label, value]) => (
						<div key={label} className={highlightStyle} title={value}>
							{label}: <strong>{value}</strong>
						</div>
					))}
				</div>
			)}
			{isOpen && <StageDetails details={details} />}
		</KeylineCard>
	);
});

/**
 * Drawn only while the card is open, so closed cards cost no editor. Without stopping the clicks,
 * selecting text in the editor would close the card.
 */
const StageDetails = ({ details }: { details: Document }) => (
	// biome-ignore lint/a11y: it only keeps the clicks from the card
	<div onClick={event => event.stopPropagation()}>
		<CodemirrorMultilineEditor
			aria-label="Details of the stage"
			language="json"
			text={JSON.stringify(details, null, 1)}
			readOnly
			formattable={false}
			showLineNumbers={false}
			showAnnotationsGutter={false}
			initialJSONFoldAll={false}
			minLines={1}
			maxLines={15}
			data-testid="explain-stage-details"
		/>
	</div>
);
