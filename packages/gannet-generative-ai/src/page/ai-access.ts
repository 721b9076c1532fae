import type { SkyloftAuthService } from '@gannet/skyloft-service/page';
import { Consent } from './consent';

/** On a desktop the user signs in for the AI features. */
export class AiAccess extends Consent {
	constructor(auth: SkyloftAuthService) {
		super('sign in', signal => auth.signIn({ signal }));
		// While the user signs in, old tokens may still turn out to be worthless.
		const withdraw = () => this.isGranted() && this.setState({ status: 'initial' });
		// Nobody stops listening: both live as long as the window.
		auth.events.on('signed-in', () => this.end('granted'));
		auth.events.on('signed-out', withdraw);
		auth.events.on('token-refresh-failed', withdraw);
	}
}
