#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "common/four_char_code.h"
#include "common/interface_record.h"
#include "common/pstring.h"

namespace engine {

struct FileSpec;

enum ErrorKind : int32_t {
  kNoError = 0,
  kInternalError = -1,
  kSystemError = -2,
  kOutOfMemory = -3,
  kPluginError = -4,
};

// The first error of a run, and the engine's stop flag. Nothing throws here: whoever fails reports once and
// returns a failure value, and every loop unwinds while AbortFlag is set.
struct ErrorState {
  PString message;
  int32_t kind = kNoError;
  uint32_t moduleTag = 0;           // the reporting module's, 0 for a fixed message
  int32_t number = 0;               // counted per module, or the number of the fixed message
  bool AbortFlag = false;           // set by every report and by the host's abort request
  bool QuietFlag = false;           // while set, reports raise AbortFlag and leave no trace
  bool hasCaughtException = false;  // see CallOutside()
};
inline ErrorState errors;

void ResetErrorState();

void ReportInternalError(uint32_t moduleTag, int32_t number, int32_t value, const FileSpec* file = nullptr);
void ReportInternalError(uint32_t moduleTag, int32_t number, std::string_view value,
                         const FileSpec* file = nullptr);
void ReportOutOfMemory(uint32_t moduleTag, int32_t number, uint64_t size, const FileSpec* file = nullptr);
void ReportSystemError(uint32_t moduleTag, int32_t number, int32_t value, const FileSpec* file = nullptr);
void ReportPluginError(uint32_t moduleTag, int32_t number, int32_t value, const PString& description,
                       const FileSpec* file = nullptr);
void ReportMessage(uint32_t moduleTag, int32_t number, const PString& message,
                   const FileSpec* file = nullptr);

// For every call of a plug-in, a shader or the host. An exception that passed through the engine would leave
// files open and memory taken for the next run. So the call fails and the run stops like any other;
// PellixMain throws once all is cleaned up.
template <class Result, class... Parameters>
Result CallOutside(Result (*function)(Parameters...), std::type_identity_t<Parameters>... arguments) try {
  return function(arguments...);
} catch (...) {
  errors.hasCaughtException = errors.AbortFlag = true;
  return Result(1);
}

// The host of the current run; outside a run a record that nobody looks at.
struct Host {
  InterfaceRec* record;
};
extern Host host;
void SetHost(InterfaceRec* record);  // null: back to the record that nobody looks at

void CallHost();

// Long loops give the host its turn with this, between rows, bands and chunks; it answers whether to go on.
inline bool CheckHostCallback() {
  if (host.record->callbackDue.load(std::memory_order_relaxed) != 0 && !errors.AbortFlag) CallHost();
  return !errors.AbortFlag;
}

// For loops of very many short rounds, which ask in one of a thousand.
constexpr int64_t kRoundsBetweenTurns = 1024;
inline bool CheckHostNowAndThen(int64_t round) {
  return round % kRoundsBetweenTurns != 0 || CheckHostCallback();
}

// For rounds so short that even this would show. Calls visit(i) for all numbers below a count; false when the
// run stops.
template <class Visit>
bool ForEachWithTurns(int64_t count, Visit visit) {
  for (int64_t next = 0; next < count && CheckHostCallback();) {
    for (const int64_t end = std::min(next + kRoundsBetweenTurns, count); next < end; ++next) visit(next);
  }
  return !errors.AbortFlag;
}

}  // namespace engine
