#include "framework/desktop/document_types.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/processes.h"
#include "tests/support/display.h"
#include "tests/support/temporary_folder.h"

namespace desktop {

// The desktop's own tools read the files, and start a program with a name that needs care.
TEST(DocumentTypes, OpenWithTheProgram) {
  const test_support::TemporaryFolder folder;
  setenv("XDG_DATA_HOME", folder.Path().c_str(), 1);
  const std::string program =
      folder.Write("a \"$HOME\" \\`b/House", "#!/bin/sh\nprintf '%s' \"$1\" >\"$(dirname \"$0\")/opened\"\n");
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  const std::string document = folder.Write("my house.pxq", "PXQ"), icon = "a picture";

  RegisterDocumentTypes(program, {{"pxq", "Control file"}}, icon);
  const std::string file = folder / "applications/House.desktop";
  EXPECT_TRUE(platform::RunCommand({"desktop-file-validate", file}));
  const auto tells = [&folder](const char* database, const char* line) {  // which those tools made
    return folder.Read(database).find(line) != std::string::npos;
  };
  EXPECT_TRUE(tells("mime/globs2", "application/x-house-pxq:*.pxq\n"));
  EXPECT_TRUE(tells("applications/mimeinfo.cache", "application/x-house-pxq=House.desktop;"));
  EXPECT_EQ(folder.Read("icons/hicolor/128x128/apps/house.png"), icon);
  const std::string icons = test_support::Output("gio info -a standard::icon '" + document + "'");
  EXPECT_NE(icons.find("standard::icon: house, "), icons.npos) << icons;
  EXPECT_EQ(icons.find("generic"), icons.npos) << icons;
  EXPECT_TRUE(platform::RunCommand({"gio", "launch", file, document}));
  test_support::Output("sleep 0.3");
  EXPECT_EQ(folder.Read("a \"$HOME\" \\`b/opened"), document);

  const auto written = std::filesystem::last_write_time(file);
  RegisterDocumentTypes(program, {{"pxq", "Control file"}}, icon);
  EXPECT_EQ(std::filesystem::last_write_time(file), written);
  unsetenv("XDG_DATA_HOME");
}

}  // namespace desktop
