// The page has other text decoders, random numbers and stack sizes than Node.
import '../bson.test';
import '../decimal128.test';
import '../random.test';
import '../values.test';
