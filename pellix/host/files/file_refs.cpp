#include "pellix/host/calls.h"
#include "pellix/host/files/file_ref.h"
#include "pellix/host/texts_out.h"
#include "zavuv/files.h"

ZqFile* Zq_MakeEmptyFileRef() {
  return Guarded<ZqFile*>(nullptr, [] { return HandleOf<ZqFile>(new Zq_FileRef); });
}

ZqFile* Zq_MakeFileRef(ZqDirectory* directory, const char* name, uint32_t type, const char* extension) {
  if (!name || !extension) return nullptr;
  return With<ZqDirectory, ZqFile*>(directory, nullptr, [=](const Zavuv::FS_Path& path) {
    return HandleOf<ZqFile>(new Zq_FileRef{path, name, type, extension});
  });
}

void Zq_DestroyFileRef(ZqFile* file) {
  With(file, [](Zq_FileRef& reference) { delete &reference; });
}

// ---- Its parts ----

ZqDirectory* Zq_GetFileDirectory(ZqFile* file) {
  return file ? HandleOf<ZqDirectory>(&Behind(file)->directory) : nullptr;
}

int32_t Zq_SetFileDirectory(ZqFile* file, ZqDirectory* directory) {
  if (!directory) return -1;
  return StatusWith(file, [=](Zq_FileRef& reference) { reference.directory = *Behind(directory); });
}

int32_t Zq_SetFileRefType(ZqFile* file, uint32_t type) {
  return StatusWith(file, [=](Zq_FileRef& reference) { reference.type = type; });
}

uint32_t Zq_GetFileRefType(ZqFile* file) { return file ? Behind(file)->type : 0; }

static int32_t SetText(ZqFile* file, std::string Zq_FileRef::*part, const char* text) {
  return text ? StatusWith(file, [=](Zq_FileRef& reference) { reference.*part = text; }) : -1;
}

int32_t Zq_SetFileRefExtension(ZqFile* file, const char* extension) {
  return SetText(file, &Zq_FileRef::extension, extension);
}

int32_t Zq_GetFileRefExtensionSize(ZqFile* file) { return file ? StringOutSize(Behind(file)->extension) : 0; }

void Zq_GetFileRefExtension(ZqFile* file, char* buffer, int32_t* size) {
  if (file) CopyStringOut(Behind(file)->extension, buffer, size);
}

int32_t Zq_SetFileName(ZqFile* file, const char* name) { return SetText(file, &Zq_FileRef::name, name); }

int32_t Zq_GetFileNameSize(ZqFile* file) { return file ? StringOutSize(Behind(file)->name) : 0; }

void Zq_GetFileName(ZqFile* file, char* buffer, int32_t* size) {
  if (file) CopyStringOut(Behind(file)->name, buffer, size);
}

// ---- The file itself ----

int32_t Zq_GetFilePathNameSize(ZqFile* file) {
  return With(file, 0,
              [](const Zq_FileRef& reference) { return StringOutSize(reference.GetPath().FileText()); });
}

void Zq_GetFilePathName(ZqFile* file, char* buffer, int32_t* size) {
  With(file,
       [=](const Zq_FileRef& reference) { CopyStringOut(reference.GetPath().FileText(), buffer, size); });
}

int32_t Zq_DeleteFile(ZqFile* file) {
  return StatusWith(file, [](const Zq_FileRef& reference) { FS_DeleteFile(reference.GetPath()); });
}
