#include "pellix/host/calls.h"
#include "pellix/host/texts_out.h"
#include "zavuv/folder_walks.h"
#include "zavuv/home_directory.h"
#include "zavuv/special_folders.h"

using Zavuv::FS_Path;

static ZqDirectory* MakeDirectoryRef(const FS_Path& path) { return HandleOf<ZqDirectory>(new FS_Path(path)); }

static ZqDirectory* MakeSpecialDirectoryRef(Zavuv::FS_SpecialFolder folder) {
  return Guarded<ZqDirectory*>(nullptr, [=] {
    FS_Path path;
    FS_GetSpecialFolder(folder, path);
    return MakeDirectoryRef(path);
  });
}

ZqDirectory* Zq_MakeDirectoryRef() {
  return Guarded<ZqDirectory*>(nullptr, [] { return MakeDirectoryRef({}); });
}

ZqDirectory* Zq_GetHomeDirectory() {
  return Guarded<ZqDirectory*>(nullptr, [] {
    const HomeDirectory* const home = GetHomeDirectory();
    return home ? MakeDirectoryRef(*home) : nullptr;
  });
}

ZqDirectory* Zq_GetPreferencesDirectory() { return MakeSpecialDirectoryRef(Zavuv::kFS_Preferences); }
ZqDirectory* Zq_GetTemporaryDirectory() { return MakeSpecialDirectoryRef(Zavuv::kFS_Temp); }

void Zq_DestroyDirectoryRef(ZqDirectory* directory) {
  With(directory, [](FS_Path& path) { delete &path; });
}

// ---- Names ----

int32_t Zq_AppendDirectoryName(ZqDirectory* directory, const char* name) {
  return name ? StatusWith(directory, [=](FS_Path& path) { path.AppendName(name); }) : -1;
}

void Zq_RemoveLastDirectoryName(ZqDirectory* directory) {
  With(directory, [](FS_Path& path) { path.RemoveLastName(); });
}

int32_t Zq_GetNumDirectoryNames(ZqDirectory* directory) {
  return With(directory, 0, [](const FS_Path& path) { return path.CountNames(); });
}

int32_t Zq_GetDirectoryNameSize(ZqDirectory* directory, int32_t index) {
  return With(directory, 0, [=](const FS_Path& path) {
    return index >= 0 && size_t(index) < path.CountNames() ? StringOutSize(path.GetName(size_t(index))) : 0;
  });
}

void Zq_GetDirectoryName(ZqDirectory* directory, int32_t index, char* buffer, int32_t* size) {
  With(directory, [=](const FS_Path& path) { CopyStringOut(path.GetName(size_t(index)), buffer, size); });
}

// ---- As a whole ----

int32_t Zq_GetDirectoryPathNameSize(ZqDirectory* directory) {
  return With(directory, 0, [](const FS_Path& path) { return StringOutSize(path.FolderText()); });
}

void Zq_GetDirectoryPathName(ZqDirectory* directory, char* buffer, int32_t* size) {
  With(directory, [=](const FS_Path& path) { CopyStringOut(path.FolderText(), buffer, size); });
}

int32_t Zq_CreateDirectory(ZqDirectory* directory) {
  return StatusWith(directory, [](const FS_Path& path) { FS_CreateDirectoryPath(path); });
}
