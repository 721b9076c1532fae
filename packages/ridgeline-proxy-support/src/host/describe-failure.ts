/** How the events of tunnels tell of an error. */
export const describeFailure = (error: unknown): string => (error as Error | undefined)?.stack ?? String(error);
