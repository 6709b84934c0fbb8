#include "plugins/curvane/formulas/formula_catalog.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "framework/controls/registered_views.h"
#include "plugins/sdk/calls.h"
#include "plugins/sdk/resource_file.h"
#include "tests/plugins/stand_in_host.h"
#include "tests/support/scripted_application.h"

namespace fs = std::filesystem;
namespace keys = desktop::keys;
using test_support::StandInHost;
using test_support::TemporaryFolder;

namespace {

// A copy of the plug-in's resources, beside formulas of a person's own.
class CurvaneCatalog : public testing::Test {
 protected:
  CurvaneCatalog() {
    FWInstallControls();
    fs::copy(PROGRAM_FOLDER "/Zq Sockets/Curvane.rsc", folder.Path());
    fs::create_directory(folder / "Parametric Data");
  }
  void Write(const std::string& name, const std::string& text) {
    folder.Write("Parametric Data/" + name, text);
  }
  std::string Scan() {
    const StandInHost host(plugins::PluginServeCall, folder.Path());
    const plugins::PluginOpenedResources resources;
    catalog.entries.clear();
    catalog.Scan();
    std::string names;
    for (const auto& entry : catalog.entries) names += entry.fileName + ":" + entry.name + " ";
    return names;
  }

  static constexpr const char* kOwn = ":SuperFormula :Shell :Flower ";
  const TemporaryFolder folder;
  test_support::ScriptedApplication application;
  desktop::ScriptedSide& person = *application.side;
  plugins::CFormulaCatalog catalog;
};

std::string Named(const std::string& name) {
  return "[general] name = " + name + "; [formula] X = 1; Y = 1; Z = 1;";
}

}  // namespace

TEST_F(CurvaneCatalog, ListsItsOwnFormulasAndThoseOfTheFolder) {
  Write("b.frm", Named("Second"));
  Write("a.FRM", Named(std::string("Fi\0rst", 6)) + std::string(262144 - Named("Fi rst").size(), ' '));
  Write("c.frm/d.frm", Named("Deep"));
  Write("e.txt", Named("Other"));
  EXPECT_EQ(Scan(), std::string(kOwn) + "a.FRM:Fi rst b.frm:Second ");
  EXPECT_EQ(catalog.entries[0].presets.size(), 4);
  EXPECT_EQ(catalog.entries[0].presets[0].name, "Sphere");
  EXPECT_EQ(catalog.entries[0].presets[0].picture, 20000);

  const StandInHost host(plugins::PluginServeCall, folder.Path());
  const plugins::PluginOpenedResources resources;
  for (const int32_t index : {1, 4}) {
    plugins::CFormula formula = plugins::MakeFormulaForText();
    ASSERT_TRUE(catalog.LoadFormula(index, formula));
    EXPECT_EQ(formula.Name(), catalog.entries[index].name);
  }
  fs::copy(folder / "Curvane.rsc", folder / "Parametric Data/b.rsc");
  EXPECT_EQ(catalog.OpenPreviewFile(0), nullptr);
  EXPECT_EQ(catalog.OpenPreviewFile(3), nullptr);
  ZqResourceFile* const previews = catalog.OpenPreviewFile(4);
  EXPECT_NE(previews, nullptr);
  plugins::Zq_CloseResourceFile(previews);
}

TEST_F(CurvaneCatalog, SaysWhichFilesItCannotUse) {
  Write("a.frm", std::string(262145, ' '));
  fs::create_symlink("nowhere", folder / "Parametric Data/b.frm");
  Write("c.frm", "");
  Write("d.frm", Named("Good"));
  Write("e.frm", "[");
  for (int i = 0; i < 4; ++i) person.KeyDown(keys::kReturn);  // on with the next one
  EXPECT_EQ(Scan(), std::string(kOwn) + "d.frm:Good ");
  EXPECT_TRUE(person.IsDone());
  person.KeyDown(keys::kReturn).KeyDown(keys::kEscape);  // no more of these
  EXPECT_EQ(Scan(), std::string(kOwn) + "d.frm:Good ");
  EXPECT_TRUE(person.IsDone());
}

TEST_F(CurvaneCatalog, DoesWithoutAFolder) {
  fs::remove(folder / "Parametric Data");
  EXPECT_EQ(Scan(), kOwn);
}
