import type { QueryContext } from './expressions';
import type { Transform } from './projection';
export function compileTransforms(_stages: unknown[], _context: QueryContext): Transform {
	throw new Error('later');
}
