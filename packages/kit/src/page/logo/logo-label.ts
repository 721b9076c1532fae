/** Any other role than "img" makes a drawing decoration. */
export const logoLabel = (role: string, label: string) =>
	role === 'img' ? { role, 'aria-label': label } : { role: 'presentation', alt: '', 'aria-hidden': true };
