<?php
// Stands in for the driver: prints what a program asks it to do.
namespace VeltoDB;

class Value {
    public array $args;

    public function __construct(...$args) {
        $this->args = $args;
    }
}

class ObjectId extends Value {}
class Long extends Value {}
class Binary extends Value {
    public function __construct(string $bytes, int $subtype) {
        parent::__construct(base64_encode($bytes), $subtype);
    }
}

class Decimal128 extends Value {}
class BSONRegExp extends Value {}
class BSONSymbol extends Value {}
class Code extends Value {}
class DBRef extends Value {}
class MinKey extends Value {}
class MaxKey extends Value {}
class Timestamp extends Value {}
class UUID extends Value {}

function plain($value) {
    if ($value instanceof \DateTimeInterface) {
        return ['$date' => (int) $value->format('U') * 1000 + (int) $value->format('v')];
    }
    if ($value instanceof Long) {
        return (int) $value->args[0];
    }
    if ($value instanceof Value) {
        return ['$' . (new \ReflectionClass($value))->getShortName() => array_map('VeltoDB\plain', $value->args)];
    }
    if (is_object($value)) {
        return (object) array_map('VeltoDB\plain', (array) $value);
    }
    return is_array($value) ? array_map('VeltoDB\plain', $value) : $value;
}

class VeltoClient extends \ArrayObject {
    public int $deletedCount = 0;
    private array $calls;

    public function __construct(string $uri) {
        parent::__construct([]);
        $this->calls = [['connect', $uri]];
    }

    public function __call(string $name, array $args) {
        $this->calls[] = [$name, ...plain($args)];
        return $this;
    }

    public function close() {
        echo json_encode($this->calls, JSON_PRESERVE_ZERO_FRACTION), PHP_EOL;
    }
}
