//! Stands in for the driver: prints what a program asks it to do.
use std::fmt::{self, Display};
use std::time::{SystemTime, UNIX_EPOCH};

/// A value as JSON.
#[derive(Clone, Debug)]
pub struct Bson(pub String);

pub fn quote(text: &str) -> String {
    let mut quoted = String::from("\"");
    for character in text.chars() {
        match character {
            '"' | '\\' => quoted.extend(['\\', character]),
            ' '..='~' => quoted.push(character),
            _ => {
                for unit in character.encode_utf16(&mut [0; 2]) {
                    quoted.push_str(&format!("\\u{:04x}", unit));
                }
            }
        }
    }
    quoted + "\""
}

impl Display for Bson {
    fn fmt(&self, formatter: &mut fmt::Formatter) -> fmt::Result {
        formatter.write_str(&self.0)
    }
}
impl From<&str> for Bson {
    fn from(text: &str) -> Self {
        Bson(quote(text))
    }
}
macro_rules! plain {
    ($($type:ty)*) => {$(impl From<$type> for Bson {
        fn from(value: $type) -> Self {
            Bson(value.to_string())
        }
    })*};
}
plain!(i32 i64 f64 bool);

fn instance(name: &str, args: Vec<Bson>) -> Bson {
    let args: Vec<String> = args.into_iter().map(|argument| argument.0).collect();
    Bson(format!("{{\"${}\":[{}]}}", name, args.join(",")))
}

fn with_optional<T: Into<Bson>>(name: &str, mut args: Vec<Bson>, last: Option<T>) -> Bson {
    args.extend(last.map(Into::into));
    instance(name, args)
}

/// A time in milliseconds, or as it was written.
pub struct DateTime(String);

impl DateTime {
    pub fn parse(text: &str) -> Result<DateTime, fmt::Error> {
        Ok(DateTime(format!("[{}]", quote(text))))
    }
    pub fn now() -> DateTime {
        DateTime(SystemTime::now().duration_since(UNIX_EPOCH).unwrap().as_millis().to_string())
    }
    pub fn from_millis(time: i64) -> DateTime {
        DateTime(time.to_string())
    }
    pub fn timestamp_millis(&self) -> i64 {
        self.0.parse().unwrap()
    }
}
impl Display for DateTime {
    fn fmt(&self, formatter: &mut fmt::Formatter) -> fmt::Result {
        formatter.write_str(&self.0)
    }
}
impl From<DateTime> for Bson {
    fn from(date: DateTime) -> Self {
        Bson(format!("{{\"$date\":{}}}", date.0))
    }
}
impl From<String> for Bson {
    fn from(text: String) -> Self {
        Bson(quote(&text))
    }
}

type Parsed = Result<Bson, fmt::Error>;

macro_rules! types {
    ($($name:ident { $($functions:tt)* })*) => {$(pub struct $name; #[allow(clippy::new_ret_no_self)] impl $name { $($functions)* })*};
}
types! {
    ObjectId { pub fn new() -> Bson { instance("ObjectId", vec![]) } pub fn parse(text: &str) -> Parsed { Ok(instance("ObjectId", vec![text.into()])) } }
    Binary { pub fn parse(base64: &str, subtype: u8) -> Parsed { Ok(instance("Binary", vec![base64.into(), Bson(subtype.to_string())])) } }
    Decimal128 { pub fn parse(text: &str) -> Parsed { Ok(instance("Decimal128", vec![text.into()])) } }
    BSONRegExp { pub fn new(pattern: &str, options: Option<&str>) -> Bson { with_optional("BSONRegExp", vec![pattern.into()], options) } }
    BSONSymbol { pub fn new(text: &str) -> Bson { instance("BSONSymbol", vec![text.into()]) } }
    Code { pub fn new(code: &str, scope: Option<Bson>) -> Bson { with_optional("Code", vec![code.into()], scope) } }
    DBRef { pub fn new<T: Into<Bson>>(collection: &str, id: T, database: Option<&str>) -> Bson { with_optional("DBRef", vec![collection.into(), id.into()], database) } }
    MinKey { pub fn new() -> Bson { instance("MinKey", vec![]) } }
    MaxKey { pub fn new() -> Bson { instance("MaxKey", vec![]) } }
    Timestamp { pub fn new(t: u32, i: u32) -> Bson { instance("Timestamp", vec![Bson(t.to_string()), Bson(i.to_string())]) } }
    UUID { pub fn new(text: Option<&str>) -> Bson { with_optional("UUID", vec![], text) } }
}

/// Documents and lists as they are written in JSON, with any expression as a value.
#[macro_export]
macro_rules! bson {
    (null) => { $crate::Bson("null".to_string()) };
    ([ $($inner:tt)* ]) => {{
        #[allow(unused_mut)]
        let mut items: Vec<String> = Vec::new();
        $crate::elements!(items $($inner)*);
        $crate::Bson(format!("[{}]", items.join(",")))
    }};
    ({ $($inner:tt)* }) => {{
        #[allow(unused_mut)]
        let mut items: Vec<String> = Vec::new();
        $crate::members!(items $($inner)*);
        $crate::Bson(format!("{{{}}}", items.join(",")))
    }};
    ($value:expr) => { $crate::Bson::from($value) };
}
#[macro_export]
macro_rules! elements {
    ($items:ident) => {};
    ($items:ident null $(, $($rest:tt)*)?) => { $items.push($crate::bson!(null).0); $crate::elements!($items $($($rest)*)?); };
    ($items:ident [ $($inner:tt)* ] $(, $($rest:tt)*)?) => { $items.push($crate::bson!([$($inner)*]).0); $crate::elements!($items $($($rest)*)?); };
    ($items:ident { $($inner:tt)* } $(, $($rest:tt)*)?) => { $items.push($crate::bson!({$($inner)*}).0); $crate::elements!($items $($($rest)*)?); };
    ($items:ident $value:expr $(, $($rest:tt)*)?) => { $items.push($crate::bson!($value).0); $crate::elements!($items $($($rest)*)?); };
}
#[macro_export]
macro_rules! members {
    ($items:ident) => {};
    ($items:ident $key:literal : null $(, $($rest:tt)*)?) => { $items.push(format!("{}:null", $crate::quote($key))); $crate::members!($items $($($rest)*)?); };
    ($items:ident $key:literal : [ $($inner:tt)* ] $(, $($rest:tt)*)?) => { $items.push(format!("{}:{}", $crate::quote($key), $crate::bson!([$($inner)*]))); $crate::members!($items $($($rest)*)?); };
    ($items:ident $key:literal : { $($inner:tt)* } $(, $($rest:tt)*)?) => { $items.push(format!("{}:{}", $crate::quote($key), $crate::bson!({$($inner)*}))); $crate::members!($items $($($rest)*)?); };
    ($items:ident $key:literal : $value:expr $(, $($rest:tt)*)?) => { $items.push(format!("{}:{}", $crate::quote($key), $crate::bson!($value))); $crate::members!($items $($($rest)*)?); };
}

pub struct VeltoClient;

pub struct Calls {
    calls: Vec<String>,
    pub deleted_count: i32,
}

impl VeltoClient {
    pub fn new(uri: &str) -> Result<VeltoClient, fmt::Error> {
        println!("[\"connect\",{}]", quote(uri));
        Ok(VeltoClient)
    }
    pub fn db(&self, name: &str) -> Calls {
        Calls { calls: vec![], deleted_count: 0 }.call("db", name)
    }
}

impl Calls {
    fn call<T: Into<Bson>>(self, name: &str, argument: T) -> Calls {
        self.call_with(name, argument, None)
    }
    fn call_with<T: Into<Bson>>(mut self, name: &str, argument: T, options: Option<Bson>) -> Calls {
        let options = options.map(|value| format!(",{}", value)).unwrap_or_default();
        self.calls.push(format!("[\"{}\",{}{}]", name, argument.into(), options));
        println!("{}", self.calls.last().unwrap());
        self
    }
    pub fn collection(self, name: &str) -> Calls { self.call("collection", name) }
    pub fn find(self, filter: Bson) -> Calls { self.call("find", filter) }
    pub fn aggregate(self, pipeline: Bson) -> Calls { self.call("aggregate", pipeline) }
    pub fn delete_many(self, filter: Bson, options: Option<Bson>) -> Result<Calls, fmt::Error> {
        Ok(self.call_with("deleteMany", filter, options))
    }
    pub fn project(self, value: Bson) -> Calls { self.call("project", value) }
    pub fn sort(self, value: Bson) -> Calls { self.call("sort", value) }
    pub fn collation(self, value: Bson) -> Calls { self.call("collation", value) }
    pub fn hint(self, value: Bson) -> Calls { self.call("hint", value) }
    pub fn limit(self, value: i32) -> Calls { self.call("limit", value) }
    pub fn max_time_ms(self, value: i32) -> Calls { self.call("maxTimeMS", value) }
}

impl Iterator for Calls {
    type Item = Result<Bson, fmt::Error>;
    fn next(&mut self) -> Option<Self::Item> { None }
}
