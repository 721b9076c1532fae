/** Will look for newer versions. This edition makes no requests, so it never looks. */
export async function setupAutoUpdate(): Promise<void> {}
