export const defaultConnectionString = 'veltodb://localhost:27017';
