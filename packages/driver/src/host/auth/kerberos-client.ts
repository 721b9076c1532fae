/**
 * One conversation with the Kerberos library of the operating system. Tokens and data are Base64, and the empty text stands
 * for no token. Calls come one after the other.
 */
export interface KerberosClient {
	/** Answers the server's token; the first step has none to answer. */
	step(token: string): Promise<string>;
	unwrap(token: string): Promise<string>;
	wrap(data: string): Promise<string>;
	/** Frees all that the conversation held. Never called while another call runs. */
	close(): void;
}

/**
 * Begins a conversation with a server, such as "veltodb@db1" or, on Windows, "veltodb/db1"; "@" and a realm may follow. Without
 * a password, the user signs in by what the system already holds. Whatever fails here frees itself.
 */
export type OpenKerberosClient = (principal: string, user: string, password?: string) => Promise<KerberosClient>;
