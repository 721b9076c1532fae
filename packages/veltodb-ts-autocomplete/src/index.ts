export { TSAutocompleter, type TSCompletion } from './ts-autocompleter';
export { VeltoDBAutocompleter } from './veltodb-autocompleter';
