/*
 * Gets OIDC access tokens for programs, and maps an `ENVIRONMENT` name to a factory for the
 * workflow that uses them. The callbacks either ask a metadata service over HTTP or read a file. A
 * workflow's TokenCache runs its callback when it holds no token, and a callback that throws
 * leaves nothing in it. A factory call makes a new cache, so connections share a token by sharing
 * the workflow.
 */
import { readFile } from 'node:fs/promises';
import { VeltoAWSError, VeltoAzureError, VeltoGCPError } from '../../errors';
import { AZURE_BASE_URL, addAzureParams, get } from './metadata-service';
import { AutomatedCallbackWorkflow, type OIDCCallbackFunction, TokenCache, type Workflow } from './oidc-workflows';

const azure: OIDCCallbackFunction = async ({ tokenAudience, username }) => {
	if (!tokenAudience) {
		throw new VeltoAzureError('TOKEN_RESOURCE must be set in the auth mechanism properties when ENVIRONMENT is azure.');
	}
	const headers = { Metadata: 'true', Accept: 'application/json' };
	const { status, body } = await get(addAzureParams(AZURE_BASE_URL, tokenAudience, username), headers);
	// An error status comes back from `get` as an ordinary result, so it has to be caught before
	// the body is parsed.
	if (status !== 200) {
		throw new VeltoAzureError(`Status code ${status} returned from the Azure endpoint. Response body: ${body}`);
	}
	const { access_token: accessToken, expires_in } = JSON.parse(body);
	if (typeof accessToken !== 'string') {
		throw new VeltoAzureError('Azure endpoint did not return a value with only access_token and expires_in properties');
	}
	return { accessToken, expiresInSeconds: Number(expires_in) };
};

const gcp: OIDCCallbackFunction = async ({ tokenAudience }) => {
	if (!tokenAudience) {
		throw new VeltoGCPError('TOKEN_RESOURCE must be set in the auth mechanism properties when ENVIRONMENT is gcp.');
	}
	const url = new URL('http://metadata.google.internal/computeMetadata/v1/instance/service-accounts/default/identity');
	url.searchParams.set('audience', tokenAudience);
	const { status, body } = await get(url, { 'Metadata-Flavor': 'Google' });
	if (status !== 200) {
		throw new VeltoGCPError(`Status code ${status} returned from the GCP endpoint. Response body: ${body}`);
	}
	// The body is the token itself, not JSON, and is passed on unchanged.
	return { accessToken: body };
};

/** A token that something else keeps fresh in a file. */
const tokenFile: OIDCCallbackFunction = async () => {
	// The variable and the file are read at each call, so a renewed token is found by the next
	// request.
	const { OIDC_TOKEN_FILE } = process.env;
	if (!OIDC_TOKEN_FILE) throw new VeltoAWSError('OIDC_TOKEN_FILE must be set in the environment.');
	return { accessToken: await readFile(OIDC_TOKEN_FILE, 'utf8') };
};

/** The clouds that run Kubernetes say where they put the token; Kubernetes itself has a fixed place. */
const kubernetes: OIDCCallbackFunction = async () => {
	const { AZURE_FEDERATED_TOKEN_FILE, AWS_WEB_IDENTITY_TOKEN_FILE } = process.env;
	// An empty variable counts as unset, and Azure's goes before the one of AWS.
	const file =
		AZURE_FEDERATED_TOKEN_FILE || AWS_WEB_IDENTITY_TOKEN_FILE || '/var/run/secrets/kubernetes.io/serviceaccount/token';
	return { accessToken: await readFile(file, 'utf8') };
};

const makeWorkflow = (callback: OIDCCallbackFunction) => () =>
	new AutomatedCallbackWorkflow(new TokenCache(), callback);

/** How a machine signs in, by the `ENVIRONMENT` that it runs in. */
export const OIDC_WORKFLOWS: ReadonlyMap<string, () => Workflow> = new Map([
	['test', makeWorkflow(tokenFile)],
	['azure', makeWorkflow(azure)],
	['gcp', makeWorkflow(gcp)],
	['k8s', makeWorkflow(kubernetes)],
]);
