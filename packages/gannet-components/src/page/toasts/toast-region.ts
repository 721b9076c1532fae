/** The id of the kit's element around all toasts. */
export const toastRegionId = 'pal-toast-region';
