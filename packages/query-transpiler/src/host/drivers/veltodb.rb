# Stands in for the driver: prints what a program asks it to do.
require 'json'

module VeltoDB
  class Value
    attr_reader :args

    def initialize(*args)
      @args = args
    end
  end

  %w[ObjectId Long Decimal128 BSONRegExp BSONSymbol Code DBRef MinKey MaxKey Timestamp UUID].each do |name|
    const_set(name, Class.new(Value))
  end

  class Binary < Value
    def initialize(bytes, subtype)
      super([bytes].pack('m0'), subtype)
    end
  end

  def self.plain(value)
    case value
    when Time then { '$date' => (value.to_r * 1000).to_i }
    when Long then value.args[0]
    when Value then { "$#{value.class.name.split('::').last}" => value.args.map { |argument| plain(argument) } }
    when Hash then value.transform_values { |member| plain(member) }
    when Array then value.map { |element| plain(element) }
    else value
    end
  end

  class VeltoClient
    def initialize(uri)
      @calls = [['connect', uri]]
    end

    %i[db collection find aggregate delete_many project sort collation hint limit max_time_ms].each do |name|
      define_method(name) do |*args|
        @calls << [name, *VeltoDB.plain(args)]
        self
      end
    end

    def each; end

    def deleted_count = 0

    def close
      puts JSON.generate(@calls)
    end
  end
end
