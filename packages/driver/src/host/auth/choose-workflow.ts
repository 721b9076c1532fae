/*
 * Picks the OIDC workflow from the mechanism's properties: an ENVIRONMENT comes first, then
 * OIDC_CALLBACK, then OIDC_HUMAN_CALLBACK. An unknown ENVIRONMENT throws even if a callback is
 * there.
 */
import { VeltoInvalidArgumentError } from '../../errors';
import type { VeltoCredentials } from './credentials';
import { OIDC_WORKFLOWS } from './machine-workflows';
import { AutomatedCallbackWorkflow, HumanCallbackWorkflow, TokenCache, type Workflow } from './oidc-workflows';

/** How a token is come by: as the machine's environment does it, or by a callback of the caller's. */
export function chooseWorkflow({ mechanismProperties }: VeltoCredentials): Workflow {
	const { ENVIRONMENT, OIDC_CALLBACK, OIDC_HUMAN_CALLBACK } = mechanismProperties;
	if (ENVIRONMENT) {
		const makeWorkflow = OIDC_WORKFLOWS.get(ENVIRONMENT);
		if (makeWorkflow) return makeWorkflow();
		throw new VeltoInvalidArgumentError(`ENVIRONMENT must be one of ${[...OIDC_WORKFLOWS.keys()].join(', ')}`);
	}
	// Each call makes a new TokenCache, so tokens are shared only by those who keep and share the
	// workflow returned here.
	if (OIDC_CALLBACK) return new AutomatedCallbackWorkflow(new TokenCache(), OIDC_CALLBACK);
	if (OIDC_HUMAN_CALLBACK) return new HumanCallbackWorkflow(new TokenCache(), OIDC_HUMAN_CALLBACK);
	throw new VeltoInvalidArgumentError(
		'VELTODB-OIDC needs an ENVIRONMENT or a callback among the authentication mechanism’s properties',
	);
}
