/*
 * Lists the keywords of a JSON Schema as completion rows, each with a short explanation. One
 * helper supplies what the rows share, so an entry consists of a name and a description.
 */
import { word } from './completion-row';

/**
 * Fixes the kind and the version for the whole list and uses the name as the label, too. A keyword
 * that came with a later server would need its own version and so a direct call of word.
 */
const keyword = (name: string, description: string) => word(name, 'json-schema', '3.6.0', { label: name, description });

/**
 * exclusiveMaximum and exclusiveMinimum are booleans here that change the meaning of maximum and
 * minimum; in later drafts of JSON Schema they are limits themselves. No row brings a snippet, so
 * there is no text with numbered stops to keep in order, unlike the stages.
 */
export const JSON_SCHEMA = [
	keyword('bsonType', 'Accepts same string aliases used for the $type operator'),
	keyword('enum', 'Enumerates all possible values of the field'),
	keyword('type', 'Enumerates the possible JSON types of the field'),
	keyword('allOf', 'Field must match all specified schemas'),
	keyword('anyOf', 'Field must match at least one of the specified schemas'),
	keyword('oneOf', 'Field must match exactly one of the specified schemas'),
	keyword('not', 'Field must not match the schema'),
	keyword('multipleOf', 'Field must be a multiple of this value'),
	keyword('maximum', 'Indicates the maximum value of the field'),
	keyword('exclusiveMaximum', 'If true and field is a number, maximum is an exclusive maximum'),
	keyword('minimum', 'Indicates the minimum value of the field'),
	keyword('exclusiveMinimum', 'If true, minimum is an exclusive minimum'),
	keyword('maxLength', 'Indicates the maximum length of the field'),
	keyword('minLength', 'Indicates the minimum length of the field'),
	keyword('pattern', 'Field must match the regular expression'),
	keyword('maxProperties', 'Indicates the field’s maximum number of properties'),
	keyword('minProperties', 'Indicates the field’s minimum number of properties'),
	keyword('required', 'Object’s property set must contain all the specified elements in the array'),
	keyword('additionalProperties', 'If true, additional fields are allowed'),
	keyword('properties', 'A valid JSON Schema where each value is also a valid JSON Schema object'),
	keyword(
		'patternProperties',
		'In addition to properties requirements, each property name of this object must be a valid regular expression',
	),
	keyword('dependencies', 'Describes field or schema dependencies'),
	keyword('additionalItems', 'If an object, must be a valid JSON Schema'),
	keyword('items', 'Must be either a valid JSON Schema, or an array of valid JSON Schemas'),
	keyword('maxItems', 'Indicates the maximum length of array'),
	keyword('minItems', 'Indicates the minimum length of array'),
	keyword('uniqueItems', 'If true, each item in the array must be unique'),
	keyword('title', 'A descriptive title string with no effect'),
	keyword('description', 'A string that describes the schema and has no effect.'),
];
