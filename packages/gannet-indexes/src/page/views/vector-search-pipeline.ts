/** A pipeline to begin with. */
export const getVectorSearchPipeline = (index: string) => `[
  {
    $vectorSearch: {
      // Name of the Skyloft Vector Search index to use.
      index: ${JSON.stringify(index)},
      // Indexed vectorEmbedding type field to search.
      "path": "<field-to-search>",
      // Array of numbers that represent the query vector.
      // The array size must match the number of vector dimensions specified in the index definition for the field.
      "queryVector": [],
      // Number of nearest neighbors to use during the search.
      // Value must be less than or equal to (<=) 10000.
      "numCandidates": 50,
      "limit": 10,
      // Any VQL match expression that compares an indexed field with a boolean,
      // number (not decimals), or string to use as a prefilter.
      "filter": {}
    },
  },
]`;
