#pragma once

namespace engine {

// Puts a value back as it was at the end of a scope.
template <class Value>
class Kept {
 public:
  explicit Kept(Value& place) : place(place), value(place) {}
  ~Kept() { place = value; }
  Kept(const Kept&) = delete;

 private:
  Value& place;
  const Value value;
};

}  // namespace engine
