#pragma once

#include "framework/foundation/text/strings.h"

// A path as text, taken as it is.
class FWFilePath : public FWDynamicString {
 public:
  FWFilePath() = default;
  FWFilePath(const char* path) : FWDynamicString(path) {}

  char GetSeparator() const { return separator; }
  void SetPath(const char* path) { SetText(path); }  // nothing changes for null
  void SetSeparator(char character);                 // in the text too
  void ConvertSeparators(char character);            // those of another system become the own ones

  void GetFileName(FWString& out) const;  // empty when there is no separator
  void RemoveFileName();                  // with its separator, or all there is
  void AppendName(const char* name);      // with one separator in between
  bool SetFileName(const char* name);     // false for null
  void SetFileName(const FWString& name);

  bool Exists() const;
  bool IsFile() const;
  bool IsDirectory() const;
  bool Delete() const;
  bool CreateDirectory() const;  // its parent must exist

 private:
  int32_t FindLastSeparator() const;  // -1 when there is none

  char separator = '/';
};
