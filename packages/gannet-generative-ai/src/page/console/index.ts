// What the web console needs beside the features of a desktop.
export { AiOptIn, optIntoGenAIFeaturesSkyloft } from './ai-opt-in';
export { AiOptInModal } from './ai-opt-in-modal';
export { ConsoleAiService } from './console-ai-service';
