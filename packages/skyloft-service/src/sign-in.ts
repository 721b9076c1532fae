import { allNames } from '@gannet/gannet-utils';

/** What the identity provider says of the user. */
export interface UserInfo {
	sub: string;
	login?: string;
}

interface Cancellable {
	signal?: AbortSignal;
}

/** What windows can ask the main process, which alone has the tokens. */
export interface SignIn {
	getUserInfo(options?: Cancellable): Promise<UserInfo>;
	isAuthenticated(options?: Cancellable): Promise<boolean>;
	/** May open the browser. */
	signIn(options?: Cancellable): Promise<UserInfo>;
	signOut(): Promise<void>;
}

export const signInServiceName = 'SkyloftService';
export const signInMethods = allNames<keyof SignIn>({
	getUserInfo: true,
	isAuthenticated: true,
	signIn: true,
	signOut: true,
});

/** Marks a request of a page to which the main process has to add the user's token. */
export const signedRequestHeader = 'x-gannet-signed';
