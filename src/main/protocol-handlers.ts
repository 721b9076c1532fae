/** Will make Gannet the program that the system opens the manifest's protocols with. Until then it registers nothing. */
export async function setupURLProtocolHandlers(): Promise<void> {}
