/*
 * Defines the vocabulary of the tab's store: the steps it can show and the actions that move it
 * between them. An action's type is a prefix for its area and a name, so TypeScript can tell from
 * the type alone which other properties are there. Making a diagram runs through the wizard's
 * actions to those of the analysis, and editing and export have their own.
 */
import type { DataModelDescription, DiagramCollection, DiagramEdit, Relationship } from '@gannet/data-model-log';

/** What the tab shows. */
export type Step = 'NO_DIAGRAM_SELECTED' | 'ANALYZING' | 'ANALYSIS_FAILED' | 'ANALYSIS_CANCELED' | 'EDITING';

export type ExportFormat = 'diagram' | 'png' | 'json';

/** What a diagram is made from. */
export interface AnalysisOptions {
	/** The diagram's name. */
	name: string;
	connectionId: string;
	database: string;
	/**
	 * Names without the database: "orders" in "shop" becomes the namespace "shop.orders" during
	 * the analysis.
	 */
	collections: readonly string[];
}

interface AnalyzedCollection {
	ns: string;
	schema: DiagramCollection['jsonSchema'];
	/**
	 * An object with x and y, whereas a collection in the model keeps its place as a pair of
	 * numbers.
	 */
	position: { x: number; y: number };
}

type Wizard = 'data-modeling/generate-diagram-wizard';
type Analysis = 'data-modeling/analysis-stats';
type Diagram = 'data-modeling/diagram';
type Export = 'data-modeling/export-diagram';

/** Each part of the state answers actions of the others, too. */
export type DataModelingAction =
	| {
			/**
			 * These actions carry nothing but their type. The template spreads over the names, so
			 * each gives a full string of its own.
			 */
			type: `${Wizard}/${
				| 'CREATE_NEW_DIAGRAM'
				| 'CONFIRM_NAME'
				| 'CANCEL_CONFIRM_NAME'
				| 'CONFIRM_SELECT_CONNECTION'
				| 'CONNECTION_CONNECTED'
				| 'CONNECTION_FAILED'
				| 'CANCEL_SELECTED_CONNECTION'
				| 'CONFIRM_SELECT_DATABASE'
				| 'CANCEL_SELECTED_DATABASE'
				| 'CONFIRM_SELECTED_COLLECTIONS'
				| 'CHANGE_SELECTED_COLLECTIONS'
				| 'CANCEL_CREATE_NEW_DIAGRAM'}`;
	  }
	| { type: `${Wizard}/CHANGE_NAME`; name: string }
	| { type: `${Wizard}/SELECT_CONNECTION`; id: string }
	| { type: `${Wizard}/DATABASES_FETCHED`; connectionId: string; databases: readonly string[] }
	| { type: `${Wizard}/${'DATABASES_FETCH_FAILED' | 'COLLECTIONS_FETCH_FAILED'}`; error: Error }
	| { type: `${Wizard}/SELECT_DATABASE`; database: string }
	| {
			type: `${Wizard}/COLLECTIONS_FETCHED`;
			/**
			 * Tells which connection and database the list belongs to, as it arrives some time
			 * after it was asked for.
			 */
			connectionId: string;
			database: string;
			collections: readonly string[];
	  }
	| { type: `${Wizard}/SELECT_COLLECTIONS`; collections: readonly string[] }
	| ({ type: `${Analysis}/ANALYZING_COLLECTIONS_START` } & AnalysisOptions)
	| { type: `${Analysis}/${'NAMESPACE_SAMPLE_FETCHED' | 'NAMESPACE_SCHEMA_ANALYZED'}`; namespace: string }
	| {
			type: `${Analysis}/ANALYSIS_FINISHED`;
			name: string;
			connectionId: string;
			collections: readonly AnalyzedCollection[];
			/**
			 * The analysis sends an empty list: it finds no relationships by itself.
			 */
			relations: readonly Relationship[];
	  }
	| { type: `${Analysis}/ANALYSIS_FAILED`; error: Error }
	| { type: `${Analysis}/ANALYSIS_CANCELED` }
	| { type: `${Diagram}/${'OPEN_DIAGRAM' | 'DIAGRAM_CHANGED_ELSEWHERE'}`; diagram: DataModelDescription }
	| { type: `${Diagram}/RENAME_DIAGRAM`; id: string; name: string }
	| { type: `${Diagram}/DELETE_DIAGRAM`; isCurrent: boolean }
	| { type: `${Diagram}/APPLY_EDIT`; edit: DiagramEdit }
	| { type: `${Diagram}/APPLY_EDIT_FAILED`; errors: readonly string[] }
	| { type: `${Diagram}/${'UNDO_EDIT' | 'REDO_EDIT' | 'DIAGRAM_BACKGROUND_SELECTED'}` }
	| { type: `${Diagram}/COLLECTION_SELECTED`; namespace: string }
	| { type: `${Diagram}/RELATIONSHIP_SELECTED`; relationshipId: string }
	| { type: `${Export}/${'MODAL_OPENED' | 'MODAL_CLOSED' | 'EXPORT_STARTED' | 'EXPORT_COMPLETED'}` }
	| { type: `${Export}/FORMAT_SELECTED`; format: ExportFormat };
