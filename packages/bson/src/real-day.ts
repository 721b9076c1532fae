/**
 * Whether the calendar has a day that is written as 2024-02-29, or with a sign and six digits for the year. The platform
 * takes the 30th of February for a day in March, and without a time of the day it also reads the year -000000.
 */
export const isRealDay = (day: string): boolean => new Date(`${day}T00:00Z`).getUTCDate() === Number(day.slice(-2));
