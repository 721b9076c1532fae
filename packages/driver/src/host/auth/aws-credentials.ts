import { VeltoAWSError } from '../../errors';

export interface AWSCredentials {
	AccessKeyId: string;
	SecretAccessKey: string;
	/** Of a temporary key. */
	Token?: string;
	Expiration?: Date;
}

/** With "legacy" endpoints, these regions use the global host of the token service. */
const legacyRegions: ReadonlySet<string> = new Set([
	...['ap-northeast-1', 'ap-south-1', 'ap-southeast-1', 'ap-southeast-2', 'aws-global', 'ca-central-1'],
	...['eu-central-1', 'eu-north-1', 'eu-west-1', 'eu-west-2', 'eu-west-3', 'sa-east-1'],
	...['us-east-1', 'us-east-2', 'us-west-1', 'us-west-2'],
]);

/** The region whose token service gives temporary keys; nothing for the global one. */
export function findRegion(environment: Record<string, string | undefined>): string | undefined {
	const { AWS_STS_REGIONAL_ENDPOINTS = '', AWS_REGION = '' } = environment;
	const endpoints = AWS_STS_REGIONAL_ENDPOINTS.toLowerCase();
	const region = AWS_REGION.toLowerCase();
	const isRegional = endpoints === 'regional' || (endpoints === 'legacy' && !legacyRegions.has(region));
	return isRegional && region ? region : undefined;
}

/** Gives an access key. It may look for one anew at each call. */
export type KeySource = () => Promise<{
	accessKeyId: string;
	secretAccessKey: string;
	sessionToken?: string;
	expiration?: Date;
}>;

async function loadKeySource(): Promise<KeySource> {
	const { fromNodeProviderChain } = await import('@aws-sdk/credential-providers'); // large, and few need it
	const region = findRegion(process.env);
	return fromNodeProviderChain(region ? { clientConfig: { region } } : {});
}

/**
 * Finds an access key where the caller says, or else where Amazon's own programs look for one: environment, files, the role
 * of the machine.
 */
export class AWSSDKCredentialProvider {
	constructor(private source?: KeySource) {}

	async getCredentials(): Promise<AWSCredentials> {
		try {
			this.source ??= await loadKeySource();
			const { accessKeyId, secretAccessKey, sessionToken, expiration } = await this.source();
			return {
				AccessKeyId: accessKeyId,
				SecretAccessKey: secretAccessKey,
				Token: sessionToken,
				Expiration: expiration,
			};
		} catch (cause) {
			throw new VeltoAWSError((cause as Error).message, { cause: cause as Error });
		}
	}
}
