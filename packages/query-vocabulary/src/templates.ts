/*
 * Prepares the starter texts for a validation rule, for search indexes and for a vector search
 * index. Each is written as an indented template literal and passes through `unindent` when the
 * module loads, so the exported texts are finished strings. The inner indentation is made of
 * spaces, because leading tabs are stripped. The validation rule is a bare string, while the index
 * definitions go through `template`, which adds a name and a version.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import type { Version } from './completion-row';
import { unindent } from './unindent';

/** What stands in the editor of a collection without validation rules. */
export const VALIDATION_TEMPLATE = unindent(`
	/**
	 * This is a starter template for a schema validation rule for a collection.
	 * More information on schema validation rules can be found at:
	 * ${makerPage('/docs/manual/core/schema-validation/')}
	 */
	{
	  $jsonSchema: {
	    title: "Library.books",
	    bsonType: "object",
	    required: ["fieldname1", "fieldname2"],
	    properties: {
	      fieldname1: {
	        bsonType: "string",
	        description: "Fieldname1 must be a string",
	      },
	      fieldname2: {
	        bsonType: "int",
	        description: "Fieldname2 must be an integer",
	      },
	      arrayFieldName: {
	        bsonType: "array",
	        items: {
	          bsonType: "string"
	        },
	        description: "arrayFieldName must be an array of strings"
	      },
	    }
	  }
	}
`);

interface IndexTemplate {
	name: string;
	/**
	 * Holds numbered places to fill in, such as `${1:<string field name>}`. The numbers start
	 * again at 1 in each template, and the dynamic mapping has none.
	 */
	snippet: string;
	version: Version;
}

/**
 * Two tabs before `{` vanish, and of two tabs and two spaces before `"mappings"` the spaces stay.
 * Callers write `\${1:…}` with a backslash, since without it JavaScript would take the braces for
 * an expression of its own.
 */
const template = (name: string, snippet: string): IndexTemplate => ({
	name,
	snippet: unindent(snippet),
	version: '4.4.0',
});

/** Definitions of search indexes to start from. */
export const SKYLOFT_SEARCH_TEMPLATES = [
	template(
		'Dynamic field mappings',
		`
		{
		  "mappings": {
		    "dynamic": true
		  }
		}
		`,
	),
	template(
		'Static field mappings',
		`
		{
		  "mappings": {
		    "dynamic": false,
		    "fields": {
		      \${1:<string field name>}: {
		        "type": "string"
		      },
		      \${2:<number field name>}: {
		        "type": "number"
		      },
		      \${3:<date field name>}: {
		        "type": "date"
		      },
		      \${4:<geo field name>}: {
		        "type": "geo"
		      }
		    }
		  }
		}
		`,
	),
	template(
		'Text field mappings',
		`
		{
		  "mappings": {
		    "dynamic": true,
		    "fields": {
		      \${1:<string field name>}: [
		        {
		          // Enables text queries
		          "type": "string"
		        },
		        {
		          // Enables autocomplete queries
		          "type": "autocomplete"
		        },
		        {
		          // Enables sorting
		          "type": "token"
		        }
		      ]
		    }
		  }
		}
		`,
	),
	template(
		'Facet field mappings',
		`
		{
		  "mappings": {
		    "dynamic": true,
		    "fields": {
		      \${1:<number field name for faceting>}: [
		        {
		          "type": "numberFacet"
		        },
		        {
		          "type": "number"
		        }
		      ],
		      \${2:<date field name for faceting>}: [
		        {
		          "type": "dateFacet"
		        },
		        {
		          "type": "date"
		        }
		      ],
		      \${3:<string field name for faceting>}: [
		        {
		          "type": "stringFacet"
		        },
		        {
		          "type": "string",
		          "analyzer": "lucene.keyword"
		        }
		      ]
		    }
		  }
		}
		`,
	),
	template(
		'KNN Vector field mapping',
		`
		{
		  "mappings": {
		    "dynamic": true,
		    "fields": {
		      \${1:<vector embedding field name>}: [
		        {
		          "type": "knnVector",
		          "dimensions": \${2:<number of dimensions>},
		          "similarity": "\${3:<euclidean | cosine | dotProduct>}"
		        }
		      ]
		    }
		  }
		}
		`,
	),
];

/**
 * Here `fields` is a list whose entries name their field in `path`, unlike the search mappings,
 * where the field name is the key. Places 1 and 3 stand inside quotes and give strings; place 2
 * has none, so that the dimensions stay a number.
 */
export const SKYLOFT_VECTOR_SEARCH_TEMPLATE = template(
	'Vector Search default template',
	`
	{
	  "fields": [
	    {
	      "type": "vector",
	      "path": "\${1:<field name to index>}",
	      "numDimensions": \${2:<number of dimensions>},
	      "similarity": "\${3:<euclidean | cosine | dotProduct>}"
	    }
	  ]
	}
	`,
);
