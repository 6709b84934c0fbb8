#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

// The syntax tree of a pattern. Its leaves stand for characters at numbered positions. A deterministic
// automaton comes from the positions at which a part of the pattern can begin and end, and from those that
// can follow each position.

constexpr size_t kREMostPositions = 2048;

struct REPositionSet {
  std::array<uint64_t, kREMostPositions / 64> words = {};

  bool Has(size_t position) const { return words[position / 64] >> position % 64 & 1; }
  void Add(size_t position) { words[position / 64] |= uint64_t{1} << position % 64; }
  bool IsEmpty() const { return *this == REPositionSet(); }
  bool operator==(const REPositionSet&) const = default;
  REPositionSet& operator|=(const REPositionSet& other) {
    for (size_t i = 0; i < words.size(); ++i) words[i] |= other.words[i];
    return *this;
  }

  template <class Visit>
  void ForEach(Visit visit) const {
    for (size_t i = 0; i < words.size(); ++i) {
      for (uint64_t left = words[i]; left != 0; left &= left - 1)
        visit(i * 64 + size_t(std::countr_zero(left)));
    }
  }
};

using REFollowPos = std::vector<REPositionSet>;  // by position

struct RENode {
  explicit RENode(bool nullable) : nullable(nullable) {}
  virtual ~RENode() = default;
  RENode(const RENode&) = delete;

  virtual void ComputePositions() {}
  virtual void ComputeFollowPos(REFollowPos&) const {}
  virtual void AddLastPos(REPositionSet& set) const { set |= lastPos; }  // with those of all nodes below

  REPositionSet firstPos, lastPos;
  bool nullable;  // matches the empty text
};
using RENodePtr = std::unique_ptr<RENode>;

// ---- Leaves ----

struct REEpsilonNode final : RENode {
  REEpsilonNode() : RENode(true) {}
};

// One of several characters, which have a position each.
struct RERangeNode : RENode {
  RERangeNode(size_t firstPosition, size_t lastPosition) : RENode(false) {
    for (size_t position = firstPosition; position <= lastPosition; ++position) firstPos.Add(position);
    lastPos = firstPos;
  }
};

struct RECharNode final : RERangeNode {
  explicit RECharNode(size_t position) : RERangeNode(position, position) {}
};

struct REEndOfRENode final : RERangeNode {
  explicit REEndOfRENode(size_t position) : RERangeNode(position, position) {}
};

// ---- One child ----

struct REOneChildNode : RENode {
  REOneChildNode(RENodePtr child, bool nullable) : RENode(nullable), child(std::move(child)) {}
  void ComputePositions() override;
  void ComputeFollowPos(REFollowPos& followPos) const override { child->ComputeFollowPos(followPos); }
  void AddLastPos(REPositionSet& set) const override;

  const RENodePtr child;
};

struct REQuestionNode final : REOneChildNode {
  explicit REQuestionNode(RENodePtr child) : REOneChildNode(std::move(child), true) {}
};

// Any number of times, but not the empty text: not even when the child matches that.
struct REPlusNode : REOneChildNode {
  explicit REPlusNode(RENodePtr child, bool nullable = false) : REOneChildNode(std::move(child), nullable) {}
  void ComputeFollowPos(REFollowPos& followPos) const override;
};

struct REStarNode final : REPlusNode {
  explicit REStarNode(RENodePtr child) : REPlusNode(std::move(child), true) {}
};

// Every beginning of what the child matches, apart from the empty text: each position can be the last one.
struct REPoundNode : REOneChildNode {
  explicit REPoundNode(RENodePtr child, bool nullable = false) : REOneChildNode(std::move(child), nullable) {}
  void ComputePositions() override;
};

struct REPercentNode final : REPoundNode {
  explicit REPercentNode(RENodePtr child) : REPoundNode(std::move(child), true) {}
};

// ---- Two children ----

struct RETwoChildNode : RENode {
  RETwoChildNode(RENodePtr left, RENodePtr right)
      : RENode(false), left(std::move(left)), right(std::move(right)) {}
  void ComputePositions() override;
  void ComputeFollowPos(REFollowPos& followPos) const override;
  void AddLastPos(REPositionSet& set) const override;

  const RENodePtr left, right;
};

struct REOrNode final : RETwoChildNode {
  REOrNode(RENodePtr a, RENodePtr b) : RETwoChildNode(std::move(a), std::move(b)) {
    nullable = left->nullable || right->nullable;
  }
  void ComputePositions() override;
};

struct REConcatNode final : RETwoChildNode {
  REConcatNode(RENodePtr a, RENodePtr b) : RETwoChildNode(std::move(a), std::move(b)) {
    nullable = left->nullable && right->nullable;
  }
  void ComputePositions() override;
  void ComputeFollowPos(REFollowPos& followPos) const override;
};
