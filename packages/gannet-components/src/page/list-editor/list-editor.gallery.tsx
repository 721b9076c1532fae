/*
 * Keeps the hosts in state, as the owner of a `ListEditor` has to.
 */
import { useState } from 'react';
import { TextInput } from '../wrappers/text-input';
import { ListEditor } from './list-editor';

export default {
	'Hosts of a connection': () => {
		// A new host gets the highest number plus one, so keys stay distinct: adding after the
		// first of `[1, 2]` gives `[1, 3, 2]`.
		const [hosts, setHosts] = useState([1, 2]);
		return (
			<ListEditor
				items={hosts}
				itemKey={host => host}
				renderItem={host => <TextInput label={`Host ${host}`} defaultValue={`host-${host}:27017`} />}
				onAddItem={index => setHosts(hosts.toSpliced(index + 1, 0, Math.max(...hosts) + 1))}
				onRemoveItem={index => setHosts(hosts.toSpliced(index, 1))}
			/>
		);
	},
};
