import { makerDomain } from '@gannet/gannet-build-settings';

const origin = `https://gannet.${makerDomain}`;

/** Where the pictures of the map lie. */
export const tileAddresses = {
	light: `${origin}/gannet/maptile/v3/lite.day/{z}/{x}/{y}/512`,
	dark: `${origin}/gannet/maptile/v3/lite.night/{z}/{x}/{y}/512`,
};

/** Edges in degrees. */
export interface Box {
	south: number;
	west: number;
	north: number;
	east: number;
}

/** Who has to be named below a part of the map, since it shows their data. */
interface Attribution {
	label: string;
	minLevel: number;
	maxLevel: number;
	boundingBoxes: readonly Box[];
}

interface Copyrights {
	resources: { base: { styles: Record<string, string[]> } };
	copyrights: Record<string, Attribution[]>;
}

let attributions: readonly Attribution[] | undefined;

async function loadAttributions() {
	const response = await fetch(`${origin}/gannet/copyright/v3`);
	if (!response.ok) throw new Error(`The map service answers ${response.status}`);
	const { resources, copyrights }: Copyrights = await response.json();
	return resources.base.styles['lite.day'].flatMap(key => copyrights[key] ?? []);
}

const intersects = (a: Box, b: Box) => a.south <= b.north && a.north >= b.south && a.west <= b.east && a.east >= b.west;

/** The names that belong below a part of the map. */
export async function findAttributions(view: Box, zoom: number): Promise<string[]> {
	attributions ??= await loadAttributions();
	return attributions
		.filter(({ minLevel, maxLevel }) => minLevel < zoom && zoom < maxLevel)
		.filter(({ boundingBoxes }) => boundingBoxes.some(box => intersects(box, view)))
		.map(({ label }) => label);
}
