/*
 * Shows the resize handle on two edges: inside the sidebar, which keeps its width itself, and on a
 * panel whose height is state of the example.
 */
import { Body } from '@gannet/kit/page';
import { useState } from 'react';
import { ResizableSidebar } from './resizable-sidebar';
import { ResizeDirection, ResizeHandle } from './resize-handle';

export default {
	Sidebar: () => (
		<div style={{ height: 120 }}>
			<ResizableSidebar>
				<Body style={{ padding: 16 }}>Drag the edge</Body>
			</ResizableSidebar>
		</div>
	),
	'A panel at the bottom': () => {
		const [height, setHeight] = useState(80);
		// The panel stands at the end of a column 160 pixels high and grows upwards, up to that
		// same 160. Its relative position is what the absolutely placed handle holds on to.
		return (
			<div style={{ display: 'flex', flexDirection: 'column', justifyContent: 'end', height: 160 }}>
				<div style={{ position: 'relative', height }}>
					<ResizeHandle
						direction={ResizeDirection.TOP}
						value={height}
						minValue={40}
						maxValue={160}
						onChange={setHeight}
						title="panel"
					/>
					<Body style={{ padding: 16 }}>Drag the edge</Body>
				</div>
			</div>
		);
	},
};
