/** A small window, or one that is much enlarged: everything stands below each other and scrolls as one. */
export const inSmallWindow = '@media (max-width: 800px), (max-height: 480px)';
