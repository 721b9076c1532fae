export interface Edition {
	id: string;
	product: string;
	productName: string;
	readOnly?: boolean;
	isolated?: boolean;
}

const editions: Edition[] = [
	{ id: 'gannet', product: 'veltodb-gannet', productName: 'VeltoDB Gannet' },
	{
		id: 'gannet-readonly',
		product: 'veltodb-gannet-readonly',
		productName: 'VeltoDB Gannet Readonly',
		readOnly: true,
	},
	{
		id: 'gannet-isolated',
		product: 'veltodb-gannet-isolated',
		productName: 'VeltoDB Gannet Isolated Edition',
		isolated: true,
	},
];

/** What every edition of the program has in common, and the editions themselves */
export const applicationManifest = {
	name: 'veltodb-gannet',
	productName: 'VeltoDB Gannet',
	version: '1.46.7',
	apiVersion: '3.0.0',
	editions,
	/** The URL schemes that the system may hand to Gannet */
	protocols: [
		{ name: 'VeltoDB Protocol', schemes: ['veltodb'] },
		{ name: 'VeltoDB+SRV Protocol', schemes: ['veltodb+srv'] },
	],
};
