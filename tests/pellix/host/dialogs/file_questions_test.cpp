#include <gtest/gtest.h>

#include "engine/plugins/protocol/host_interface.h"
#include "tests/pellix/host/texts.h"
#include "tests/support/scripted_application.h"

TEST(FileQuestions, LeadToTheChosenFile) {
  test_support::ScriptedApplication application;
  desktop::ScriptedSide& person = *application.side;
  for (const auto ask : {Zq_AskUserForNewFile, Zq_AskUserForExistingFile}) {
    person.AnswerFiles({"/home/ada/plate.xyz"});
    ZqFile* const file = ask("Which preset?");
    ASSERT_TRUE(file);
    EXPECT_EQ(person.questions.back().title, "Which preset?");
    EXPECT_EQ(TextOf(file, Zq_GetFileNameSize, Zq_GetFileName), "plate");
    EXPECT_EQ(TextOf(file, Zq_GetFilePathNameSize, Zq_GetFilePathName), "/home/ada/plate.xyz");
    Zq_DestroyFileRef(file);
    EXPECT_EQ(ask("And now?"), nullptr);  // cancelled
    EXPECT_EQ(ask(nullptr), nullptr);
  }
  EXPECT_EQ(person.questions.size(), 4u);
  EXPECT_TRUE(person.questions.front().isSave);
  EXPECT_FALSE(person.questions.back().isSave);
}
