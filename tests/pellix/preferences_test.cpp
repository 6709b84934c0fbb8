#include "pellix/preferences.h"

#include "tests/pellix/scripted_pellix.h"

using namespace std::string_literals;
namespace keys = desktop::keys;

static constexpr char kFile[] = "Preferences/Pellix Preferences";

TEST(Preferences, AreTheDefaultUnlessTheFileIsSound) {
  const ProgramFolder folder;
  const std::pair<std::string, int32_t> kFiles[] = {
      {"PPRF\0\0\0\1\0\0\x10\0"s, 4096},    {"PPRF\0\0\0\2\0\0\x10\0"s, 128},
      {"PPRX\0\0\0\1\0\0\x10\0"s, 128},     {"PPRF\0\0\0\1\0\0\x10"s, 128},
      {"PPRF\0\0\0\1\xFF\xFF\xFF\xFF"s, 0}, {"", 128},
  };
  for (const auto& [bytes, megabytes] : kFiles) {
    folder.Write(kFile, bytes);
    LoadPreferences();
    EXPECT_EQ(GetMemoryUsageMB(), megabytes);
    SavePreferences();
    EXPECT_EQ(folder.Read(kFile), bytes);
  }
}

TEST(Preferences, ComeWithTheProgramAndLetTheEngineChoose) {
  const ProgramFolder folder;
  const std::filesystem::path tests = std::filesystem::path(__FILE__).parent_path().parent_path();
  std::filesystem::copy(tests.parent_path() / "pellix/installed_preferences", folder / kFile);
  LoadPreferences();
  EXPECT_EQ(GetMemoryUsageMB(), 0);
}

TEST(Preferences, AreSavedLaterWhenItFails) {
  const ProgramFolder folder;
  LoadPreferences();
  std::filesystem::remove(folder / "Preferences");
  SetMemoryUsageMB(258);
  SavePreferences();
  std::filesystem::create_directory(folder / "Preferences");
  SavePreferences();
  EXPECT_EQ(folder.Read(kFile), "PPRF\0\0\0\1\0\0\1\2"s);
}

using PreferencesFolder = ScriptedPellix;
using MemoryDialog = ScriptedPellix;

TEST_F(PreferencesFolder, IsThatOfTheProgram) {
  FWFilePath path;
  person.Then([&] { FWApp::Instance()->GetPreferencesFolder(&path); });
  EXPECT_TRUE(Run());
  EXPECT_EQ(path.View(), folder / "Preferences");
}

TEST_F(MemoryDialog, SetsTheBudgetOfTheNextRender) {
  std::vector<uint64_t> budgets;
  const std::string job =
      AddJob("job.pxq", [&](InterfaceRec& record) { budgets.push_back(record.memoryBudget); });
  const auto answer = [&](const char* text, int32_t key) {
    person.ChooseMenu("File/Set Memory Usage...").Type(text).Stroke(key).PassTime(100);
    Drop({job}).PassTime(1000);
  };
  answer("", keys::kReturn);
  answer("77", keys::kEscape);
  person.Then([&] { EXPECT_FALSE(folder.Has(kFile)); });
  answer("lots", keys::kReturn);
  answer("2048", keys::kReturn);
  answer("-5", keys::kReturn);
  answer("4096", keys::kReturn);
  EXPECT_TRUE(Run());
  EXPECT_EQ(budgets, (std::vector<uint64_t>{128 << 20, 128 << 20, 0, 1ull << 31, 0, 1ull << 32}));
  EXPECT_EQ(folder.Read(kFile), "PPRF\0\0\0\1\0\0\x10\0"s);
}
