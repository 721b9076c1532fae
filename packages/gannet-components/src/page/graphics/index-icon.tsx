import { Icon } from '../wrappers/icon';

/** The direction of an index's key, or its kind ("text", "2dsphere"). */
export function IndexIcon({ direction, className }: { direction: unknown; className?: string }) {
	if (direction === 1) return <Icon glyph="ArrowUp" size="small" aria-label="Ascending index" className={className} />;
	if (direction === -1) {
		return <Icon glyph="ArrowDown" size="small" aria-label="Descending index" className={className} />;
	}
	return <span className={className}>({String(direction)})</span>;
}
