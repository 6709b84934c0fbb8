#include "framework/controls/edit_text_engine.h"

#include <gtest/gtest.h>

#include "framework/foundation/text/string_patterns.h"

namespace {

using namespace key_characters;

// A field of text, and a person at the keyboard.
struct Typist {
  EditTextEngine engine;
  EditTextEngine::Accepts accepts;

  Typist& Key(int32_t character, uint16_t modifiers = 0) {
    FWEvent event(FWEvent::kKeyDown, nullptr, modifiers);
    event.message = character;
    engine.HandleKey(event, true, accepts);
    return *this;
  }
  Typist& Type(const char* text) {  // one character
    FWEvent event(FWEvent::kKeyDown, nullptr, 0);
    event.message = uint8_t(text[0]);
    std::snprintf(event.text, sizeof event.text, "%s", text);
    engine.HandleKey(event, true, accepts);
    return *this;
  }
  std::string Shown() const {  // with the selection in brackets
    std::string text(engine.GetText().View());
    text.insert(size_t(engine.GetSelection().end), "]");
    return text.insert(size_t(engine.GetSelection().start), "[");
  }
};

}  // namespace

TEST(EditTextEngine, MovesAndSelectsByWholeCharacters) {
  Typist typist;
  typist.Type("a").Type("é").Type("語").Type("b");
  EXPECT_EQ(typist.Shown(), "aé語b[]");
  typist.Key(kLeft).Key(kLeft, FWEvent::kShift).Key(kLeft, FWEvent::kShift);
  EXPECT_EQ(typist.Shown(), "a[é語]b");
  typist.Key(kRight, FWEvent::kShift);
  EXPECT_EQ(typist.Shown(), "aé[語]b");
  typist.Key(kLeft);
  EXPECT_EQ(typist.Shown(), "aé[]語b");
  typist.Key(kBackspace).Key(kDelete);
  EXPECT_EQ(typist.Shown(), "a[]b");
  typist.Key(kHome).Key(kLeft, FWEvent::kShift).Key(kBackspace);
  EXPECT_EQ(typist.Shown(), "[]ab");
}

// Others count in bytes, or have an older text in mind.
TEST(EditTextEngine, StaysBetweenCharacters) {
  const struct {
    const char* text;
    int32_t start, end;
    const char *shown, *typed;
  } cases[] = {
      {"été", 1, 1, "[]été", "Xété"},
      {"été", 1, 4, "[ét]é", "Xé"},
      {"a語", 2, 99, "a[語]", "aX"},
      {"caf\xE9s", 4, 4, "caf\xE9[]s", "caf\xE9Xs"},
  };
  for (const auto& each : cases) {
    Typist typist;
    typist.engine.SetText(each.text);
    typist.engine.SetSelection(each.start, each.end);
    EXPECT_EQ(typist.Shown(), each.shown);
    EXPECT_EQ(typist.Type("X").engine.GetText(), each.typed);

    Typist other;  // where the same places were right before
    other.engine.SetText("abcdef");
    other.engine.SetSelection(each.start, each.end);
    other.engine.SetText(each.text);
    EXPECT_EQ(other.Shown(), each.shown);
  }
}

TEST(EditTextEngine, UndoesARunOfTypingAndItsUndoing) {
  Typist typist;
  typist.engine.SetText("old ");
  typist.Key(kEnd).Type("n").Type("e").Type("w").Key('Z', FWEvent::kCommand);
  EXPECT_EQ(typist.Shown(), "old []");
  typist.Key('Z', FWEvent::kCommand);
  EXPECT_EQ(typist.Shown(), "old new[]");
}

TEST(EditTextEngine, KeepsItsTextWhenAChangeIsRefused) {
  Typist typist;
  typist.accepts = [](const FWDynamicString& text) {
    return FWStringPattern(kFWUnsignedInteger, false)->MatchesPrefix(text);
  };
  typist.Type("1").Type("2").Type("a");
  EXPECT_EQ(typist.Shown(), "12[]");
  typist.engine.SetSelection(0, 1);
  typist.Type("-");
  EXPECT_EQ(typist.Shown(), "[1]2");
}

TEST(EditTextEngine, ExtendsTheSelectionFromTheEndThatIsFarther) {
  Typist typist;
  typist.engine.SetText("0123456789");
  typist.engine.SetSelection(3, 7);
  typist.engine.Extend(4);
  EXPECT_EQ(typist.Shown(), "0123[456]789");
  typist.engine.Extend(9);
  EXPECT_EQ(typist.Shown(), "0123[45678]9");
}
