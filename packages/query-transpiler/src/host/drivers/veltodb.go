// Package veltodb stands in for the driver: it prints what a program asks it to do.
package veltodb

import (
	"bytes"
	"encoding/base64"
	"encoding/json"
	"fmt"
	"time"
)

type Element struct {
	Key   string
	Value any
}

type Document []Element

func (document Document) MarshalJSON() ([]byte, error) {
	buffer := bytes.NewBufferString("{")
	for index, element := range document {
		if index > 0 {
			buffer.WriteString(",")
		}
		key, _ := json.Marshal(element.Key)
		value, err := json.Marshal(plain(element.Value))
		if err != nil {
			return nil, err
		}
		fmt.Fprintf(buffer, "%s:%s", key, value)
	}
	buffer.WriteString("}")
	return buffer.Bytes(), nil
}

func plain(value any) any {
	switch value := value.(type) {
	case time.Time:
		return Document{{"$date", value.UnixMilli()}}
	case []any:
		elements := make([]any, len(value))
		for index, element := range value {
			elements[index] = plain(element)
		}
		return elements
	}
	return value
}

func instance(name string, args ...any) Document {
	return Document{{"$" + name, append([]any{}, args...)}}
}

func withText(name string, text string, args []string) Document {
	all := []any{text}
	for _, argument := range args {
		all = append(all, argument)
	}
	return instance(name, all...)
}

func NewObjectId() Document                         { return instance("ObjectId") }
func ParseObjectId(text string) (Document, error)   { return instance("ObjectId", text), nil }
func ParseDecimal128(text string) (Document, error) { return instance("Decimal128", text), nil }
func NewBinary(data []byte, subtype byte) Document {
	return instance("Binary", base64.StdEncoding.EncodeToString(data), subtype)
}
func NewBSONRegExp(pattern string, options ...string) Document {
	return withText("BSONRegExp", pattern, options)
}
func NewBSONSymbol(text string) Document             { return instance("BSONSymbol", text) }
func NewCode(code string, scope ...Document) Document {
	if len(scope) > 0 {
		return instance("Code", code, scope[0])
	}
	return instance("Code", code)
}
func NewDBRef(collection string, id any, database ...string) Document {
	all := []any{collection, id}
	for _, name := range database {
		all = append(all, name)
	}
	return instance("DBRef", all...)
}
func NewMinKey() Document                    { return instance("MinKey") }
func NewMaxKey() Document                    { return instance("MaxKey") }
func NewTimestamp(t uint32, i uint32) Document { return instance("Timestamp", t, i) }
func NewUUID(text string) Document           { return instance("UUID", text) }

type Client struct {
	calls        [][]any
	DeletedCount int
}

func NewVeltoClient(uri string) (*Client, error) {
	return &Client{calls: [][]any{{"connect", uri}}}, nil
}

func (client *Client) call(name string, args ...any) *Client {
	client.calls = append(client.calls, append([]any{name}, plain(args).([]any)...))
	return client
}

func (client *Client) Db(name string) *Client               { return client.call("db", name) }
func (client *Client) Collection(name string) *Client       { return client.call("collection", name) }
func (client *Client) Find(filter Document) *Client         { return client.call("find", filter) }
func (client *Client) Aggregate(pipeline []Document) *Client { return client.call("aggregate", pipeline) }
func (client *Client) DeleteMany(filter Document, options ...Document) (*Client, error) {
	args := []any{filter}
	for _, document := range options {
		args = append(args, document)
	}
	return client.call("deleteMany", args...), nil
}
func (client *Client) Project(value Document) *Client { return client.call("project", value) }
func (client *Client) Sort(value Document) *Client    { return client.call("sort", value) }
func (client *Client) Collation(value Document) *Client { return client.call("collation", value) }
func (client *Client) Hint(value Document) *Client { return client.call("hint", value) }
func (client *Client) Limit(value int) *Client        { return client.call("limit", value) }
func (client *Client) MaxTimeMS(value int) *Client    { return client.call("maxTimeMS", value) }
func (client *Client) ToArray() ([]Document, error)   { return nil, nil }

func (client *Client) Close() {
	text, err := json.Marshal(client.calls)
	if err != nil {
		panic(err)
	}
	fmt.Println(string(text))
}
