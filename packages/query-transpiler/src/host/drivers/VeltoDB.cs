// Stands in for the driver: prints what a program asks it to do.
using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.Linq;

namespace VeltoDB
{
    /// <summary>
    /// Keeps the arguments of its constructor for `Text`, which prints them under the name of the
    /// class: a MinKey becomes {"$MinKey":[]}. Renaming a subclass therefore changes the output.
    /// </summary>
    public class Value
    {
        public readonly object[] Args;
        public Value(params object[] args) { Args = args; }
    }
    /// <summary>
    /// May be made without an argument, which prints an empty list.
    /// </summary>
    public class ObjectId : Value { public ObjectId(params string[] hex) : base(hex.Cast<object>().ToArray()) { } }
    /// <summary>
    /// The bytes are kept as Base64 text; as an array they would be printed as a list of numbers.
    /// </summary>
    public class Binary : Value { public Binary(byte[] bytes, byte subtype) : base(Convert.ToBase64String(bytes), subtype) { } }
    public class Decimal128 : Value { public Decimal128(string text) : base(text) { } }
    public class BSONRegExp : Value { public BSONRegExp(params string[] args) : base(args.Cast<object>().ToArray()) { } }
    public class BSONSymbol : Value { public BSONSymbol(string text) : base(text) { } }
    public class Code : Value
    {
        public Code(string code) : base(code) { }
        public Code(string code, Document scope) : base(code, scope) { }
    }
    public class DBRef : Value { public DBRef(params object[] args) : base(args) { } }
    public class MinKey : Value { }
    public class MaxKey : Value { }
    public class Timestamp : Value { public Timestamp(long t, long i) : base(t, i) { } }
    public class UUID : Value { public UUID(string text) : base(text) { } }

    /// <summary>
    /// `Add` together with IEnumerable lets a program fill it with a collection initializer, such
    /// as new Document { { "a", 1 } }. The list keeps the members in the order they were added, and
    /// repeated keys as well.
    /// </summary>
    public class Document : IEnumerable
    {
        public readonly List<KeyValuePair<string, object>> Members = new List<KeyValuePair<string, object>>();
        public void Add(string key, object value) { Members.Add(new KeyValuePair<string, object>(key, value)); }
        public IEnumerator GetEnumerator() { return Members.GetEnumerator(); }
    }

    /// <summary>
    /// Plays the client, the database, the collection and the cursor at once: the methods note
    /// their call in `calls` and return the same object, so that calls can be chained. Nothing is
    /// printed before `Dispose`, so a program must dispose of its client to show anything.
    /// </summary>
    public class VeltoClient : IDisposable, IEnumerable<Document>
    {
        readonly List<object> calls = new List<object>();
        /// <summary>
        /// Nothing in this class sets it, so it reads as 0 on what `DeleteMany` returns.
        /// </summary>
        public long DeletedCount;
        public VeltoClient(string uri) { Call("connect", uri); }
        /// <summary>
        /// A call is noted as one flat sequence, the name followed by the arguments, which `Text`
        /// prints as a list: ["db","x"].
        /// </summary>
        VeltoClient Call(string name, params object[] args) { calls.Add(new object[] { name }.Concat(args)); return this; }
        public VeltoClient Db(string name) { return Call("db", name); }
        public VeltoClient Collection(string name) { return Call("collection", name); }
        public VeltoClient Find(Document filter) { return Call("find", filter); }
        /// <summary>
        /// Without the cast the array would itself be taken as `args`, and two stages would print
        /// as ["aggregate",a,b] instead of ["aggregate",[a,b]].
        /// </summary>
        public VeltoClient Aggregate(Document[] pipeline) { return Call("aggregate", (object)pipeline); }
        public VeltoClient DeleteMany(Document filter) { return Call("deleteMany", filter); }
        public VeltoClient DeleteMany(Document filter, Document options) { return Call("deleteMany", filter, options); }
        public VeltoClient Project(Document value) { return Call("project", value); }
        public VeltoClient Sort(Document value) { return Call("sort", value); }
        public VeltoClient Collation(Document value) { return Call("collation", value); }
        public VeltoClient Hint(Document value) { return Call("hint", value); }
        public VeltoClient Limit(int value) { return Call("limit", value); }
        public VeltoClient MaxTimeMS(long value) { return Call("maxTimeMS", value); }
        /// <summary>
        /// Yields no documents, so a loop over the result ends at once and adds nothing to the
        /// output.
        /// </summary>
        public IEnumerator<Document> GetEnumerator() { return Enumerable.Empty<Document>().GetEnumerator(); }
        IEnumerator IEnumerable.GetEnumerator() { return GetEnumerator(); }
        public void Dispose() { Console.WriteLine(Text(calls)); }

        /// <summary>
        /// Writes a value as JSON and calls itself for what is inside it. The order of the tests
        /// matters, since documents and strings are enumerable too.
        /// </summary>
        static string Text(object value)
        {
            if (value == null) return "null";
            // Convert.ToString would give "True", which isn't JSON.
            if (value is bool) return (bool)value ? "true" : "false";
            // Counts milliseconds from 1970, below zero for earlier dates. A DateTime without a
            // stated kind is taken as local time.
            if (value is DateTime) return "{\"$date\":" + new DateTimeOffset((DateTime)value).ToUnixTimeMilliseconds() + "}";
            if (value is Value) return "{\"$" + value.GetType().Name + "\":" + Text(((Value)value).Args) + "}";
            // 17 digits are enough to get the same double back, and the invariant culture keeps
            // the decimal point a point.
            if (value is double) return ((double)value).ToString("G17", CultureInfo.InvariantCulture);
            var document = value as Document;
            if (document != null)
                return "{" + string.Join(",", document.Members.Select(member => Text(member.Key) + ":" + Text(member.Value))) + "}";
            var text = value as string;
            if (text != null)
                return "\"" + string.Concat(text.Select(unit => unit == '"' || unit == '\\' || unit < 32 || unit > 126
                    ? "\\u" + ((int)unit).ToString("x4")
                    : unit.ToString())) + "\"";
            // Must come after documents and strings: a string would otherwise be printed as a list
            // of its characters.
            var list = value as IEnumerable;
            if (list != null) return "[" + string.Join(",", list.Cast<object>().Select(Text)) + "]";
            // Left for the remaining numbers, such as int, long and byte.
            return Convert.ToString(value, CultureInfo.InvariantCulture);
        }
    }
}
