#include "platform/system.h"

#include <sys/mman.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>

namespace platform {

uint64_t PhysicalMemory() { return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE)); }

// Free pages alone would leave out what the system keeps as file cache and gives back on demand.
uint64_t AvailableMemory() {
  std::ifstream memory("/proc/meminfo");
  for (std::string word; memory >> word;) {
    uint64_t kilobytes = 0;
    if (word == "MemAvailable:" && memory >> kilobytes) return kilobytes * 1024;
  }
  return uint64_t(sysconf(_SC_AVPHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE));
}

void PreferLargePages(void* start, uint64_t size) {
  const uint64_t page = uint64_t(sysconf(_SC_PAGE_SIZE));
  const uint64_t first = (uint64_t(start) + page - 1) / page * page;  // advice is for whole pages
  madvise(reinterpret_cast<void*>(first), uint64_t(start) + size - first, MADV_HUGEPAGE);
}

double SteadySeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

static const double start = SteadySeconds();
double RunningSeconds() { return SteadySeconds() - start; }

int64_t CalendarTime() { return std::time(nullptr); }

std::tm LocalCalendar(int64_t time) {
  const time_t seconds = time;
  std::tm calendar = {};
  localtime_r(&seconds, &calendar);
  return calendar;
}

std::string ProgramPath() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error);
}

int32_t ProcessId() { return getpid(); }

void BreakIntoDebugger() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    int32_t tracer = 0;
    if (word == "TracerPid:" && status >> tracer && tracer != 0) raise(SIGTRAP);
  }
}

}  // namespace platform
