#include "engine/runtime/job_folder.h"

#include <filesystem>

#include "engine/runtime/buffered_file.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

namespace fs = std::filesystem;

// The job in "jobs/one", where "jobs" is a link to another disk.
class JobFolderTest : public EngineFiles {
 protected:
  JobFolderTest() {
    folder.Write("disk/one/own.tga", "own");
    for (const char* name : {"person.tga", "disk/one.tga", "disk/one2/other.tga", "program/namesake.tga"}) {
      folder.Write(name, "not the job's");
    }
    fs::create_directories(folder / "disk/one/Temp");
    fs::create_directories(folder / "disk/one/occupied");
    fs::create_directory_symlink("disk", folder / "jobs");
    fs::create_directory_symlink(folder.Path(), folder / "jobs/one/up");
    fs::create_symlink(folder / "person.tga", folder / "jobs/one/link.tga");
    fs::create_symlink(folder / "fresh.tga", folder / "jobs/one/fresh.tga");
    fs::create_symlink("own.tga", folder / "jobs/one/inner.tga");
    AnioSetJobFolder((folder / "jobs/one").c_str());
  }

  std::map<std::string, std::string> Others() const {
    auto files = folder.Files();
    std::erase_if(files, [](const auto& file) { return file.first.starts_with("disk/one/"); });
    return files;
  }
};

constexpr const char* kOutside[] = {
    "person.tga",         "disk/one.tga",        "jobs/one2/other.tga",    "jobs/one/../one2/other.tga",
    "jobs/one/link.tga",  "jobs/one/fresh.tga",  "jobs/one/up/person.tga", "jobs/one/none/../../one.tga",
    "fresh.tga",          "jobs/fresh.tga",      "jobs/one2/fresh.tga",    "jobs/one/up/fresh.tga",
    "jobs/one/other.TGA", "program/namesake.tga"};

TEST_F(JobFolderTest, NothingOutsideExistsOrIsMadeReplacedOrDeleted) {
  const auto before = Others();
  for (const char* name : kOutside) {
    const auto refuses = [&](const char* what, auto operation) {
      ResetErrorState();
      FileSpec* const file = Spec(name);
      EXPECT_FALSE(operation(file)) << what << ' ' << name;
      AnioClose(file);
      EXPECT_TRUE(Others() == before) << what << ' ' << name;
    };
    refuses("exists", AnioExists);
    refuses("output exists", AnioOutputExists);
    refuses("read", AnioOpenRead);
    refuses("write", AnioOpenWrite);
    refuses("read and write", AnioOpenReadWrite);
    refuses("delete", AnioDelete);
    if (std::string_view(name) == "jobs/one/other.TGA") continue;  // may be made
    refuses("empty", AnioCreateReadWrite);
    refuses("create", AnioCreateWrite);
    if (!std::string_view(name).starts_with("jobs/one/")) refuses("nameless", AnioOpenNameless);
    refuses("rename", [&](FileSpec* file) {
      folder.Write("disk/one/new.tga", "new");
      AnioRename(Spec("jobs/one/new.tga"), file);
      return !errors.AbortFlag;
    });
  }
}

TEST_F(JobFolderTest, WithinEverythingGoesOnAndNothingIsMadeElsewhere) {
  const auto before = Others();
  for (const char* name : {"own.tga", "inner.tga", "OWN.tga"}) {
    FileSpec* const file = Spec(std::string("jobs/one/") + name);
    EXPECT_TRUE(AnioOpenRead(file)) << name;
    AnioClose(file);
  }
  for (const char* name : {"own.tga", "inner.tga", "new.tga"}) {
    FileSpec* const file = Spec(std::string("jobs/one/") + name);
    EXPECT_TRUE(BfioCreateWrite(file)) << name;
    BfioWriteZeros(file, 5);
    BfioCloseWrite(file);
    EXPECT_EQ(folder.Read(std::string("disk/one/") + name).size(), 5u);
  }
  EXPECT_EQ(Error(), "");

  AnioSetTempFolder(Spec("elsewhere/"));
  EXPECT_EQ(AnioGetTempFolder(), fs::canonical(folder / "disk/one").string() + "/Temp/");
  FileSpec* const occupied = Spec("jobs/one/occupied");
  EXPECT_FALSE(AnioCreateWrite(occupied));
  EXPECT_FALSE(AnioExists(Spec("jobs/one/namesake.tga")));
  EXPECT_TRUE(Others() == before);
}

TEST_F(JobFolderTest, WithoutAFolderThereIsNoJob) {
  folder.Write("file", "");
  for (const std::string& path : {std::string(), folder / "missing", folder / "file"}) {
    AnioResetFolders();
    ResetErrorState();
    AnioSetJobFolder(path.c_str());
    EXPECT_EQ(Error(), "ANIO 30") << path;
  }
}

}  // namespace
}  // namespace engine
