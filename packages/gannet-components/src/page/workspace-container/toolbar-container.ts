/** Name of the size container that a workspace's toolbar is: its parts ask it how much room there is. */
export const toolbarContainerName = 'gannet-workspace-container';
