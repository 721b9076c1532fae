export { type Changes, defineModel } from './model';
export { ModelCollection } from './model-collection';
export { shareCall } from './share-call';
export { TreeNode } from './tree-node';
