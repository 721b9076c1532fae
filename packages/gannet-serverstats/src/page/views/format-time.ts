/** The time of day in UTC. */
export const formatTime = (time: Date): string => time.toISOString().slice(11, 19);
