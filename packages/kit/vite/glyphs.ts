import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';
import { glyphSources } from '../src/page/icon/glyph-sources.ts';

interface Path {
	d: string;
	rule?: string;
}

const moduleId = 'virtual:glyph-drawings';
const icons = dirname(createRequire(import.meta.url).resolve('bootstrap-icons/package.json'));

/** The paths of glyphs for which the page has no drawings of its own, read from the icon package while it is built. */
export function glyphDrawings(): Plugin {
	let isBuild = false;
	return {
		name: 'glyph-drawings',
		configResolved(config) {
			isBuild = config.command === 'build';
		},
		resolveId: id => (id === moduleId ? `\0${moduleId}` : undefined),
		load(id) {
			if (id !== `\0${moduleId}`) return;
			if (isBuild) {
				const source = readFileSync(join(icons, 'LICENSE'));
				this.emitFile({ type: 'asset', fileName: 'licenses/bootstrap-icons.txt', source });
			}
			const drawings = Object.entries(glyphSources).map(([name, [icon, ...rules]]) => [name, drawing(icon, rules)]);
			return `export default ${JSON.stringify(Object.fromEntries(drawings))}`;
		},
	};
}

function drawing(icon: string, rules: string[]): Path[] {
	const svg = readFileSync(join(icons, 'icons', `${icon}.svg`), 'utf8');
	const paths = Array.from(svg.matchAll(/<path( fill-rule="evenodd")? d="([^"]+)"/g));
	if (rules.length === 0) return paths.map(([, evenOdd, d]) => ({ d, rule: evenOdd && 'evenodd' }));

	const shapes = paths.map(([, , d]) => subpaths(d));
	// With a path too few, the last of all shapes gets one of its own. What is too many is drawn by the last path.
	if (shapes.length < rules.length) shapes.push(shapes[shapes.length - 1].splice(-1));
	shapes.push(shapes.splice(rules.length - 1).flat());
	if (shapes.length !== rules.length || shapes.some(shape => shape.length === 0)) {
		throw new Error(`The icon ${icon} has too few shapes for ${rules.length} paths`);
	}
	return shapes.map((shape, index) => ({ d: shape.join(''), rule: rules[index] }));
}

/** The closed shapes of a path, each beginning at an absolute point, so that they can be put together anew. */
function subpaths(d: string): string[] {
	let start = [0, 0];
	return d.split(/(?=m)/i).map(subpath => {
		const [move, command, x, y] = subpath.match(/^(m)\s*(-?\d*\.?\d+)[\s,]*(-?\d*\.?\d+)/i) ?? [];
		if (!move) throw new Error(`Unreadable path: ${subpath}`);
		const isRelative = command === 'm';
		const origin = isRelative ? start : [0, 0];
		start = [origin[0] + Number(x), origin[1] + Number(y)];
		const rest = subpath.slice(move.length);
		// Further points after a move are lines, relative ones after a relative move.
		const line = isRelative && /^[\s,]*[-.\d]/.test(rest) ? 'l' : '';
		return `M${start.map(value => Number(value.toFixed(3))).join(' ')}${line}${rest}`;
	});
}
