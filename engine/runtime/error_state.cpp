#include "engine/runtime/error_state.h"

#include <charconv>
#include <concepts>
#include <string_view>

#include "engine/runtime/file_spec.h"

namespace engine {

static constinit InterfaceRec nobody;
constinit Host host = {&nobody};

void SetHost(InterfaceRec* record) { host.record = record ? record : &nobody; }

void CallHost() {
  if (host.record->progressCallback) CallOutside(host.record->progressCallback);
  if (host.record->abort.load(std::memory_order_relaxed) != 0) errors.AbortFlag = true;
}

void ResetErrorState() { errors = ErrorState(); }

// ---- Texts ----

static std::string_view FixedMessage(int32_t number) {
  switch (number) {
    case 1:
    case 3:
      return "This version of Pellix is not compatible with the version of the control file.  Please "
             "re-install Pellix.";
    case 4:
      return "A file with an unknown format has been selected.  This problem can be solved by converting the "
             "file to Norvale file format.";
    case 5:
      return "A QuickTime codec does not exist on this computer for the specified compression.  Please "
             "install the latest version of QuickTime on this computer.";
    case 6:
      return "A QuickTime codec does not exist on this system to compress this PICT file.  Please install "
             "the latest version of QuickTime on this computer.";
    case 7:
      return "The version of QuickTime is too old.  Please install the latest version of QuickTime on this "
             "computer.";
    case 8:
      return "QuickTime is not installed on this computer.  Please install the latest version of QuickTime "
             "on this computer.";
    case 9:
    case 10:
    case 11:
      return "QuickTime is not installed correctly on this computer.  Please re-install the latest version "
             "of QuickTime on this computer.";
    case 12:
      return "A map file was too large to be read into memory.  Converting the file to Norvale format will "
             "use less memory.";
    case 13:
      return "$Program$ map specified but there is no program source for this effect.  Please disable the "
             "map or use a different video source.";
    case 14:
      return "$Preview$ map specified but there is no preview source for this effect.  Please disable the "
             "map or use a different video source.";
    case 15:
      return "$Aux1$ map specified but there is no aux1 source for this effect.  Please disable the map or "
             "use a different video source.";
    default:
      return "An unknown internal error has been reported.";
  }
}

static const PString& Text(const PString& text) { return text; }
static const PString& Text(std::string_view text) { return TempPString(text); }
static const PString& Text(std::integral auto number) {
  char digits[24];
  const char* end = std::to_chars(digits, std::end(digits), number).ptr;
  return TempPString(std::string_view(digits, end));
}

template <class... Parts>
static const PString& Join(const Parts&... parts) {
  return ConcatPStrings(Text(parts)...);
}

// What happened and to whom. A fixed message takes the place of the opening.
static const PString& ErrorMessageTable(std::string_view opening, uint32_t moduleTag, int32_t number) {
  if (moduleTag == 0) return Join(FixedMessage(number), "  Error ID: ", number);
  return Join(opening, "  Library: ", FourCCToPString(moduleTag), "  Error ID: ", number);
}

// ---- Reports ----

static void Report(ErrorKind kind, uint32_t moduleTag, int32_t number, const PString& message,
                   std::string_view fileLabel, const FileSpec* file) {
  if (errors.AbortFlag) return;
  if (!errors.QuietFlag) {
    errors.message = file ? Join(message, fileLabel, AnioGetDisplayName(file)) : message;
    errors.kind = kind;
    errors.moduleTag = moduleTag;
    errors.number = number;
  }
  errors.AbortFlag = true;
}

template <class Value>
static void ReportValue(uint32_t moduleTag, int32_t number, Value value, const FileSpec* file) {
  const PString& identity = ErrorMessageTable("An internal error has been detected.", moduleTag, number);
  Report(kInternalError, moduleTag, number, Join(identity, "  Error value: ", value), "  File: ", file);
}

void ReportInternalError(uint32_t moduleTag, int32_t number, int32_t value, const FileSpec* file) {
  ReportValue(moduleTag, number, value, file);
}

void ReportInternalError(uint32_t moduleTag, int32_t number, std::string_view value, const FileSpec* file) {
  ReportValue(moduleTag, number, value, file);
}

void ReportOutOfMemory(uint32_t moduleTag, int32_t number, uint64_t size, const FileSpec* file) {
  const PString& identity = ErrorMessageTable("This application ran out of memory.", moduleTag, number);
  Report(kOutOfMemory, moduleTag, number, Join(identity, "  Allocation size: ", size), "  File: ", file);
}

void ReportSystemError(uint32_t moduleTag, int32_t number, int32_t value, const FileSpec* file) {
  const PString& identity =
      ErrorMessageTable("A system API function has returned an unexpected error number.", moduleTag, number);
  Report(kSystemError, moduleTag, number, Join(identity, "  Error number: ", value), "  File: ", file);
}

void ReportPluginError(uint32_t moduleTag, int32_t number, int32_t value, const PString& description,
                       const FileSpec* file) {
  const PString& identity =
      ErrorMessageTable("A plug-in or shader error has been detected.", moduleTag, number);
  Report(kPluginError, moduleTag, number,
         Join(identity, "  Error number: ", value, "  Error description: ", description),
         "  Plug-in: ", file);
}

void ReportMessage(uint32_t moduleTag, int32_t number, const PString& message, const FileSpec* file) {
  Report(kInternalError, moduleTag, number, message, "", file);
}

}  // namespace engine
