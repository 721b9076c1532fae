/** Which npm packages the page's code imports, by their full names ("lodash/isEqual"). */
export function pageLibraries(): string[];
