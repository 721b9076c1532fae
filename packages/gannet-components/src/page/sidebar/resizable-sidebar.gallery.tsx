import { Body } from '@gannet/kit/page';
import { ResizableSidebar } from './resizable-sidebar';

export default {
	Sidebar: () => (
		<div style={{ height: 120 }}>
			<ResizableSidebar>
				<Body style={{ padding: 16 }}>Drag the edge</Body>
			</ResizableSidebar>
		</div>
	),
};
