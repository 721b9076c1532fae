/** East Asian characters and emoji are as wide as two letters. */
const wide = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/g;

/** How many letters would take the room of the text. */
export const countColumns = (text: string) => text.replaceAll(wide, '  ').length;
