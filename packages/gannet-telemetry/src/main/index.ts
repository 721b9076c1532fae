/** Will send the events that `track` records. This edition collects none. */
export async function setupTelemetry(): Promise<void> {}
