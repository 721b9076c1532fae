/**
 * Will make and remove shortcuts when the installer on Windows starts Gannet for that; true then ends the start. Until then
 * every start goes on.
 */
export const handleInstallerEvent = async (): Promise<boolean> => false;
