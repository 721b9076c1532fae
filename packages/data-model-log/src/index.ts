export {
	type CollectionSchema,
	type DataModelDescription,
	type DiagramCollection,
	type DiagramEdit,
	type DiagramModel,
	dataModelDescriptionSchema,
	diagramEditsSchema,
	type Relationship,
	type RelationshipEnd,
} from './description';
export { applyEditToModel, buildModelFromEdits, findEditProblems, getDatabases } from './edit-log';
export { memoizeByIdentity } from './memoize-by-identity';
