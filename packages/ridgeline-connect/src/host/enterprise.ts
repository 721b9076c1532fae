import type { VeltoClient } from '@gannet/driver/host';

export class VeltoAutoencryptionUnavailable extends Error {
	override name = 'VeltoAutoencryptionUnavailable';

	constructor() {
		super('Automatic encryption is only available with Skyloft and VeltoDB Enterprise');
	}
}

/** Fails when the servers can't work with fields that the driver encrypts. */
export async function requireEnterprise(client: VeltoClient): Promise<void> {
	const { modules = [], gitVersion = '' } = await client.db('admin').command({ buildInfo: 1 });
	if (!modules.includes('enterprise') && !gitVersion.includes('enterprise')) throw new VeltoAutoencryptionUnavailable();
}
