/** Commands go to a collection of this name. */
export const SYSTEM_COMMAND_COLLECTION = '$cmd';
