import { css, cx } from '@gannet/gannet-components/page';
import { BaseEditor, type BaseEditorProps } from './base-editor';

const transparent = css({ '& .cm-editor': { backgroundColor: 'transparent' } });

/** The editor as a form's field: as high as its text, without gutters. */
export const CodemirrorInlineEditor = ({ className, ...props }: BaseEditorProps) => (
	<BaseEditor
		maxLines={10}
		showFoldGutter={false}
		showLineNumbers={false}
		showAnnotationsGutter={false}
		showScroll={false}
		highlightActiveLine={false}
		isField
		language="javascript-expression"
		className={cx(transparent, className)}
		{...props}
	/>
);
