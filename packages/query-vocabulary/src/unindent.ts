/** A text written over several lines of code, without their tabs and the line breaks around it. */
export const unindent = (text: string): string => text.replace(/^\t+/gm, '').trim();
