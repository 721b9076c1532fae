export { VeltoDBAutocompleter } from './veltodb-autocompleter';
