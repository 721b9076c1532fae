"""Stands in for the driver: prints what a program asks it to do."""
import json
from base64 import b64encode
from datetime import datetime


class Value:
    def __init__(self, *args):
        self.args = args


class ObjectId(Value): pass
class Long(Value): pass
class Binary(Value):
    def __init__(self, data, subtype):
        super().__init__(b64encode(data).decode(), subtype)


class Decimal128(Value): pass
class BSONRegExp(Value): pass
class BSONSymbol(Value): pass
class Code(Value): pass
class DBRef(Value): pass
class MinKey(Value): pass
class MaxKey(Value): pass
class Timestamp(Value): pass
class UUID(Value): pass


def plain(value):
    if isinstance(value, datetime):
        return {'$date': round(value.timestamp() * 1000)}
    if isinstance(value, Long):
        return value.args[0]
    if isinstance(value, Value):
        return {'$' + type(value).__name__: [plain(argument) for argument in value.args]}
    if isinstance(value, dict):
        return {key: plain(member) for key, member in value.items()}
    return [plain(element) for element in value] if isinstance(value, list) else value


class VeltoClient:
    deleted_count = 0

    def __init__(self, uri):
        self.calls = [['connect', uri]]

    def __getattr__(self, name):
        def call(*args):
            self.calls.append([name, *map(plain, args)])
            return self
        return call

    def __iter__(self):
        return iter([])

    def close(self):
        print(json.dumps(self.calls, separators=(',', ':')))
