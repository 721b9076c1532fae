// Stands in for the driver: prints what a program asks it to do. Each class is written into a file of its own.
public class Json {
    public static String text(Object value) {
        if (value == null || value instanceof Number || value instanceof Boolean) return String.valueOf(value);
        if (value instanceof Date) return "{\"$date\":" + ((Date) value).getTime() + "}";
        if (value instanceof Value) return "{\"$" + value.getClass().getSimpleName() + "\":" + text(((Value) value).args) + "}";
        if (value instanceof Map) {
            return ((Map<?, ?>) value).entrySet().stream()
                .map(entry -> text(entry.getKey()) + ":" + text(entry.getValue()))
                .collect(Collectors.joining(",", "{", "}"));
        }
        if (value instanceof List)
            return ((List<?>) value).stream().map(Json::text).collect(Collectors.joining(",", "[", "]"));
        return value.toString().chars()
            .mapToObj(unit -> unit == '"' || unit == '\\' || unit < 32 || unit > 126
                ? String.format("\\u%04x", unit)
                : String.valueOf((char) unit))
            .collect(Collectors.joining("", "\"", "\""));
    }
}
public class Value {
    final List<Object> args;
    Value(Object... args) { this.args = Arrays.asList(args); }
}
public class Document extends LinkedHashMap<String, Object> {
    public Document() {}
    public Document(String key, Object value) { put(key, value); }
    public Document append(String key, Object value) { put(key, value); return this; }
}
public class ObjectId extends Value { public ObjectId() {} public ObjectId(String hex) { super(hex); } }
public class Binary extends Value {
    public Binary(byte[] bytes, int subtype) { super(Base64.getEncoder().encodeToString(bytes), subtype); }
}
public class Decimal128 extends Value { public Decimal128(String text) { super(text); } }
public class BSONRegExp extends Value {
    public BSONRegExp(String pattern) { super(pattern); }
    public BSONRegExp(String pattern, String options) { super(pattern, options); }
}
public class BSONSymbol extends Value { public BSONSymbol(String text) { super(text); } }
public class Code extends Value {
    public Code(String code) { super(code); }
    public Code(String code, Document scope) { super(code, scope); }
}
public class DBRef extends Value {
    public DBRef(String collection, Object id) { super(collection, id); }
    public DBRef(String collection, Object id, String database) { super(collection, id, database); }
}
public class MinKey extends Value {}
public class MaxKey extends Value {}
public class Timestamp extends Value { public Timestamp(long t, long i) { super(t, i); } }
public class UUID extends Value { public UUID(String text) { super(text); } }
public class VeltoClient extends ArrayList<Document> implements AutoCloseable {
    private final List<Object> calls = new ArrayList<>();
    public VeltoClient(String uri) { call("connect", uri); }
    private VeltoClient call(Object... nameAndArgs) { calls.add(Arrays.asList(nameAndArgs)); return this; }
    public VeltoClient db(String name) { return call("db", name); }
    public VeltoClient collection(String name) { return call("collection", name); }
    public VeltoClient find(Document filter) { return call("find", filter); }
    public VeltoClient aggregate(List<Document> pipeline) { return call("aggregate", pipeline); }
    public VeltoClient deleteMany(Document filter) { return call("deleteMany", filter); }
    public VeltoClient deleteMany(Document filter, Document options) { return call("deleteMany", filter, options); }
    public VeltoClient project(Document value) { return call("project", value); }
    public VeltoClient sort(Document value) { return call("sort", value); }
    public VeltoClient collation(Document value) { return call("collation", value); }
    public VeltoClient hint(Document value) { return call("hint", value); }
    public VeltoClient limit(int value) { return call("limit", value); }
    public VeltoClient maxTimeMS(long value) { return call("maxTimeMS", value); }
    public long getDeletedCount() { return 0; }
    public void close() { System.out.println(Json.text(calls)); }
}
