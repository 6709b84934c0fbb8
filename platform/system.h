#pragma once

#include <cstdint>
#include <ctime>
#include <string>

namespace platform {

uint64_t PhysicalMemory();   // bytes
uint64_t AvailableMemory();  // bytes that a process can still take

// For large blocks that will be written whole: the system hands the memory out in few large pieces.
void PreferLargePages(void* start, uint64_t size);

double SteadySeconds();   // a wall clock that is never set back
double RunningSeconds();  // the same, from the start of the program
int64_t CalendarTime();   // seconds since 1970
std::tm LocalCalendar(int64_t time);

std::string ProgramPath();  // the running program's own file
int32_t ProcessId();
void BreakIntoDebugger();  // nothing happens where none is attached

}  // namespace platform
